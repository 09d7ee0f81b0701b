// Component tests wait for what appears; on a busy machine a second is not enough for a screen on a real database.
if (typeof document !== 'undefined') {
  const { configure } = await import('@testing-library/react');
  configure({ asyncUtilTimeout: 10_000 });
}

export {};
