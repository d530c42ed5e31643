const tags =
  "a abbr b blockquote br caption center code dd div dl dt em h1 h2 h3 h4 h5 h6 hr i li ol p pre s small span strong sub " +
  "sup table tbody td tfoot th thead tr u ul";

/**
 * Returns what a map server says of a place with its texts, lists, tables and links. All else goes, styles too: an answer
 * must not cover the window, ask for a password or load anything.
 */
export async function cleanMarkup(html: string): Promise<DocumentFragment> {
  const { default: DOMPurify } = await import("dompurify");
  const clean = DOMPurify.sanitize(html, {
    ALLOWED_TAGS: tags.split(" "),
    ALLOWED_ATTR: ["colspan", "href", "rowspan"],
    ALLOWED_URI_REGEXP: /^(?:https?|mailto):/i,
    ADD_URI_SAFE_ATTR: ["colspan", "rowspan"],
    ALLOW_ARIA_ATTR: false,
    ALLOW_DATA_ATTR: false,
    RETURN_DOM_FRAGMENT: true,
  });
  // Nothing, where nothing is left.
  return clean ?? document.createDocumentFragment();
}
