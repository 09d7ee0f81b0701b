// An installed application never runs under a debugger: it would hand out the keystore and the databases.

const DEBUGGING_SWITCH = /^--(inspect|debug|remote-debugging)/;

export function refuseDebugging(execArgv: string[], argv: string[], env: NodeJS.ProcessEnv): void {
  const given = [...execArgv, ...argv.slice(1), ...(env.NODE_OPTIONS ?? '').split(/\s+/)];
  if (!given.some((argument) => DEBUGGING_SWITCH.test(argument))) return;
  console.error('This application does not start with debugging switches.');
  process.exit(1);
}
