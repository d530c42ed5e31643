/** The page of a dialog that the app draws itself. It asks what its bridge's `_shellPrompt` holds. */
export function promptPage(): Response {
  // With 'none' as the default, each kind of content needs its own permission. The script and the
  // styles stand within the page itself, hence 'unsafe-inline' for both, and requests may go to
  // the page's own origin only. An image, a font or a frame added to the page would stay blocked
  // until a directive here allows it. The charset matters too, as labels and file names may hold
  // any character.
  const headers = {
    "Content-Type": "text/html; charset=utf-8",
    "Content-Security-Policy":
      "default-src 'none'; connect-src 'self'; script-src 'unsafe-inline'; style-src 'unsafe-inline'",
  };
  // Each call makes a new response, because a body can be read only once. The text is the same for
  // each dialog: what differs comes from the bridge when the script runs. As `html` is initialized
  // further down, a call while this module is still loading would throw.
  return new Response(html, { headers });
}

/**
 * In this template a backslash is written twice for each one the page gets, and a dollar sign
 * before a brace would be filled in here. A message answers with its button's index, files with an
 * array of paths, Cancel with an empty array and Escape with nothing. Relative names join the
 * folder shown: "a.txt" in "/home/" gives "/home/a.txt", while absolute ones stay. Several chosen
 * files come from the set, otherwise the input's text counts, so a typed name wins over a single
 * click. Saving over a listed name warns first, and accepting the same name again answers.
 */
const html = `<!doctype html>
<meta charset="utf-8">
<style>
  :root { color-scheme: light dark; font: 14px/1.45 system-ui, sans-serif; }
  body { margin: 0; height: 100vh; display: flex; flex-direction: column; }
  main { flex: 1; overflow: auto; padding: 20px 24px; white-space: pre-wrap; overflow-wrap: anywhere; }
  h1 { margin: 0 0 8px; font-size: 16px; font-weight: 600; }
  footer { display: flex; justify-content: flex-end; gap: 8px; padding: 12px 24px; border-top: 1px solid #8884; }
  button { font: inherit; padding: 5px 16px; }
  input { font: inherit; flex: 1; min-width: 0; padding: 4px 8px; }
  ul { list-style: none; margin: 0; padding: 0; white-space: normal; }
  li { padding: 3px 8px; border-radius: 4px; cursor: default; }
  li:hover { background: #8882; }
  li[aria-selected=true] { background: Highlight; color: HighlightText; }
  .error { color: #c33; }
</style>
<main></main>
<footer></footer>
<script>
  const { prompt, theme, answer, list } = _shellPrompt;
  if (theme !== "os") document.documentElement.style.colorScheme = theme;
  const main = document.querySelector("main");
  const footer = document.querySelector("footer");
  const add = (parent, name, text, properties) => {
    const element = Object.assign(document.createElement(name), { textContent: text }, properties);
    parent.append(element);
    return element;
  };

  function askMessage({ options, buttons }) {
    add(main, "h1", options.message);
    if (options.detail) add(main, "div", options.detail);
    buttons.forEach((label, index) => {
      const button = add(footer, "button", label, { onclick: () => answer(index) });
      if (index === (options.defaultId ?? 0)) button.focus();
    });
  }

  function askFiles({ kind, options, folder, name }) {
    const { texts } = options;
    const separator = folder.includes("\\\\") ? "\\\\" : "/";
    const extensions = (options.filters ?? []).flatMap((filter) => filter.extensions);
    const fits = (file) => extensions.length === 0 || extensions.includes("*")
      || extensions.some((extension) => file.toLowerCase().endsWith("." + extension.toLowerCase()));
    const input = add(footer, "input", "", { value: name, ariaLabel: texts.name });
    const chosen = new Set();
    let current = { folder, entries: [] };
    let replaces = "";
    const toPath = (file) => /^([/\\\\]|[a-z]:)/i.test(file) ? file : current.folder.replace(/[/\\\\]$/, "") + separator + file;

    async function show(path) {
      try {
        current = await list(path);
      } catch (error) {
        add(main, "p", error.message, { className: "error" });
        return;
      }
      chosen.clear();
      main.replaceChildren();
      add(main, "h1", current.folder);
      const files = add(main, "ul");
      add(files, "li", "..", { onclick: () => show(current.parent) });
      for (const [entry, isFolder] of current.entries) {
        if (!isFolder && (options.folders || !fits(entry))) continue;
        const item = add(files, "li", isFolder ? entry + separator : entry);
        if (isFolder) item.onclick = () => show(toPath(entry));
        else item.onclick = () => choose(item, entry);
      }
    }

    function choose(item, entry) {
      if (!options.multiple) {
        chosen.clear();
        for (const other of item.parentNode.children) other.ariaSelected = "false";
      }
      if (chosen.delete(entry)) item.ariaSelected = "false";
      else item.ariaSelected = String(Boolean(chosen.add(entry)));
      input.value = [...chosen].join(", ");
    }

    function accept() {
      const names = chosen.size > 1 ? [...chosen] : [input.value.trim()].filter(Boolean);
      if (names.length === 0 && options.folders) return answer([current.folder]);
      if (names.length === 0) return input.focus();
      const exists = current.entries.some(([entry]) => entry === names[0]);
      if (kind === "save" && exists && replaces !== names[0]) {
        replaces = names[0];
        add(main, "p", texts.replace.replace("{{name}}", () => names[0]), { className: "error" }).scrollIntoView();
        return;
      }
      answer(names.map(toPath));
    }

    add(footer, "button", texts.cancel, { onclick: () => answer([]) });
    add(footer, "button", texts.accept, { onclick: accept });
    input.onkeydown = (event) => { if (event.key === "Enter") accept(); };
    input.focus();
    show(folder);
  }

  addEventListener("keydown", (event) => { if (event.key === "Escape") answer(); });
  if (prompt.kind === "message") askMessage(prompt);
  else askFiles(prompt);
</script>
`;
