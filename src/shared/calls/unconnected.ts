// Lower parts of the program get some of their services from higher ones. Start-up hands these over before anything asks;
// whoever asks earlier fails here, and hears what is missing.

export const unconnected = <Parts extends object>(owner: string): Parts =>
  new Proxy({} as Parts, {
    get(_parts, name) {
      throw new Error(`${owner} asks for "${String(name)}" before start-up has connected it`);
    },
  });
