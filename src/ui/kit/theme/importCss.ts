/** Loads a stylesheet as one that documents and shadow roots can adopt. */
export async function importCss(address: string): Promise<{ readonly default: CSSStyleSheet }> {
  const { href } = new URL(address, document.baseURI);
  try {
    return await import(/* @vite-ignore */ href, { with: { type: "css" } });
  } catch {
    // Not all browsers import stylesheets, and none does one that the server calls something else.
    const response = await fetch(href);
    if (!response.ok) throw new Error(`${href} couldn't be loaded: ${response.status} ${response.statusText}`);
    const sheet = new CSSStyleSheet();
    sheet.replaceSync(await response.text());
    return { default: sheet };
  }
}
