/** Gives the page's element an accessibility hint, which react-native-web drops. */
export function setAriaDescription(node: unknown, hint: string | undefined): void {
  if (typeof Element === 'undefined' || !(node instanceof Element)) return;
  if (hint) node.setAttribute('aria-description', hint);
  else node.removeAttribute('aria-description');
}
