// Calls of a part of the program that loads later: each waits until it is there, and none is lost. They reach it in their
// order, and reject when it can't be loaded; the next call tries again.

type LaterCalls<Part> = {
  readonly [Name in keyof Part]: Part[Name] extends (...args: infer Args) => infer Result
    ? (...args: Args) => Promise<Awaited<Result>>
    : never;
};

type Call = (...args: readonly unknown[]) => unknown;

export const laterCalls = <Part extends object>(load: () => Promise<Part>): LaterCalls<Part> =>
  new Proxy({} as LaterCalls<Part>, {
    get:
      (_calls, name) =>
      async (...args: readonly unknown[]) => {
        const part = await load();
        return Reflect.apply(part[name as keyof Part] as Call, part, args);
      },
  });
