/**
 * Types font imports as URL strings and admits stylesheet imports untyped.
 */
declare module '*.ttf' {
  const url: string;
  export default url;
}

declare module '*.css';
