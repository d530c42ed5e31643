/** Calls back when the colours around an element have changed, which a map must be told. Returns a function that ends that. */
export function followTheme(element: Element, onChange: () => void): () => void {
  const marked = element.closest("[data-dxu-theme]");
  const observer = new MutationObserver(onChange);
  if (marked) observer.observe(marked, { attributeFilter: ["data-dxu-theme", "data-dxu-contrast"] });
  return () => observer.disconnect();
}
