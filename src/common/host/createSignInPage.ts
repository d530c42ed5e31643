import { escapeHtml } from "#core/escapeHtml.ts";
import { createBridgePicture } from "./createBridgePicture.ts";

export interface SignInPage {
  /** The language tag of the texts. */
  readonly language: string;
  readonly title: string;
  readonly message: string;
  /** Shown beside the title; none while the sign-in goes on. */
  readonly outcome?: "done" | "failed";
  /** Markup below the message. Its texts have to be escaped. */
  readonly form?: string;
  /** The names of the pages in `legalAddresses`. */
  readonly legalTexts: Readonly<Record<keyof typeof legalAddresses, string>>;
}

const legalAddresses = {
  terms: "https://corvane.com/legal/terms-of-service",
  privacy: "https://corvane.com/legal/privacy",
  use: "https://corvane.com/legal/terms-of-use",
  cookies: "https://corvane.com/legal/cookies",
  legal: "https://corvane.com/legal",
} as const;

/** What the page needs to be shown, and no more: it runs no script, and stands in no frame. */
export const signInPageHeaders = {
  "content-type": "text/html; charset=utf-8",
  "content-security-policy": "default-src 'none'; style-src 'unsafe-inline'; base-uri 'none'; frame-ancestors 'none'",
  "cache-control": "no-store",
  "x-content-type-options": "nosniff",
} as const;

/** Writes a page that people see in their browser while they sign in. */
export function createSignInPage({ language, title, message, outcome, form, legalTexts }: SignInPage): string {
  const links = Object.entries(legalAddresses).map(
    ([name, address]) => `<a href="${address}">${escapeHtml(legalTexts[name as keyof typeof legalAddresses])}</a>`,
  );
  return `<!doctype html>
<html lang="${escapeHtml(language)}">
<head><meta charset="utf-8"><title>${escapeHtml(title)}</title><meta name="viewport" content="width=device-width"><style>${styles}</style></head>
<body>
<main>
<svg class="mark" viewBox="0 0 24 24" aria-hidden="true"><path d="M12 2 22 7.2 12 12.4 2 7.2Z" fill="#f0a04a"/><path d="M2 9 11.2 13.8V23L2 18Z" fill="#3f7fb8"/><path d="M22 9 12.8 13.8V23L22 18Z" fill="#6cb0de"/></svg>
<div class="box"><h1>${outcome ? icons[outcome] : ""}${escapeHtml(title)}</h1><p>${escapeHtml(message)}</p>${form ?? ""}</div>
</main>
${createBridgePicture()}
<footer><span>© ${new Date().getFullYear()} Corvane</span>${links.join("")}</footer>
</body>
</html>`;
}

const icons = {
  done: '<svg class="good" viewBox="0 0 24 24" aria-hidden="true"><circle cx="12" cy="12" r="10"/><path d="m16 9-5.5 5.5L8 12"/></svg>',
  failed:
    '<svg class="bad" viewBox="0 0 24 24" aria-hidden="true"><circle cx="12" cy="12" r="10"/><path d="M12 8v4M12 16h.01"/></svg>',
};

const styles = `
:root { color-scheme: light dark; --ink: light-dark(#14283d, #e3edf6); --pale: light-dark(#4a5f74, #9db3c8); --paper: light-dark(#f3f6f9, #0b1a2c);
  --raised: light-dark(#fff, #1c3955); --line: light-dark(#d3dde6, #24405c); --accent: light-dark(#27649c, #6cb0de); --on-accent: light-dark(#fff, #0b1a2c); }
* { box-sizing: border-box; margin: 0; }
html { height: 100%; }
body { background: linear-gradient(light-dark(#dfe9f2, #0f2238), light-dark(#f7fafc, #182c43) 62%); color: var(--ink); display: grid;
  font: .875rem / 1.43 Inter, system-ui, sans-serif; grid-template-rows: 1fr auto; min-height: 100%; position: relative; }
body > svg { bottom: 2rem; color: var(--accent); height: 15rem; left: 0; overflow: visible; position: absolute; width: 100%; }
main { align-content: center; display: grid; justify-items: center; padding: 1.25rem 1rem 13rem; position: relative; z-index: 1; }
.mark { height: 2.5rem; margin-bottom: 1rem; width: 2.5rem; }
.box { background: var(--raised); border-radius: 10px; box-shadow: 0 6px 20px light-dark(#14283d2e, #0008), 0 0 0 1px light-dark(#14283d14, #ffffff1a);
  max-width: 100%; padding: 1.5rem 1.75rem; text-align: center; width: 23rem; }
h1 { font-size: 1.25rem; font-weight: 600; letter-spacing: -.012em; line-height: 1.3; }
h1 svg { fill: none; height: 1.25rem; margin-right: .4375rem; stroke: currentcolor; stroke-linecap: round; stroke-linejoin: round; stroke-width: 1.75;
  vertical-align: -3px; width: 1.25rem; }
.good { color: light-dark(#1c7549, #6fcf97); }
.bad { color: light-dark(#b8291c, #ff9586); }
p { color: var(--pale); margin-top: .25rem; text-wrap: balance; }
button { background: var(--accent); border: 0; border-radius: 4px; color: var(--on-accent); cursor: pointer; font: 550 .9375rem / 1.43 Inter, system-ui, sans-serif;
  height: 2.5rem; margin-top: 1.25rem; width: 100%; }
button + button { margin-top: .5rem; }
button:hover { filter: brightness(1.08); }
[role=alert] { color: var(--ink); margin-top: .875rem; overflow-wrap: anywhere; }
.note { font-size: .75rem; margin-top: .875rem; }
:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px; }
footer { background: var(--paper); border-top: 1px solid var(--line); color: var(--pale); display: flex; flex-wrap: wrap; font-size: .75rem; gap: .25rem 1rem;
  justify-content: center; padding: .5rem 1rem; position: relative; z-index: 1; }
a { color: inherit; text-underline-offset: 2px; }
@media (max-height: 36rem) { body > svg { display: none; } main { padding-bottom: 1.25rem; } }
@media (prefers-contrast: more) { :root { --ink: light-dark(#000, #fff); --pale: light-dark(#22303d, #d6e2ee); --accent: light-dark(#00457c, #9fd3ff); } }
`;
