import { Logger } from "#core/logging/Logger.ts";
import { FrontendLoggerCategory } from "#frontend/services/FrontendLoggerCategory.ts";
import { readAsDataUrl } from "#frontend/services/readAsDataUrl.ts";

/** Returns the page's own fonts that texts are written in, as CSS that needs no other files. */
export async function collectFonts(texts: readonly Element[]): Promise<string> {
  const families = texts.map((text) => text.getAttribute("font-family") ?? "").join();
  const letters = new Set(
    texts.flatMap(({ textContent }) => Array.from(textContent, (letter) => letter.codePointAt(0) ?? 0)),
  );
  const used = [...document.styleSheets].flatMap(getFontRules).filter(({ style }) => {
    const family = style.getPropertyValue("font-family").replaceAll(/["']/g, "");
    const isUpright = !/italic|oblique/.test(style.getPropertyValue("font-style"));
    return isUpright && families.includes(family) && isAnyInRange(letters, style.getPropertyValue("unicode-range"));
  });
  return (await Promise.all(used.map(embed))).join("\n");
}

function getFontRules(sheet: CSSStyleSheet): CSSFontFaceRule[] {
  // Style sheets of other origins can't be read.
  const isReadable = sheet.href === null || new URL(sheet.href).origin === location.origin;
  return isReadable ? [...sheet.cssRules].filter((rule) => rule instanceof CSSFontFaceRule) : [];
}

/** The range is like "U+0-FF, U+131"; without one the font has all letters. */
function isAnyInRange(letters: ReadonlySet<number>, range: string): boolean {
  if (range === "") return letters.size > 0;
  const spans = range.split(",").map((span) => {
    const [low, high = low] = span.trim().replace(/^U\+/i, "").split("-");
    return [low.replaceAll("?", "0"), high.replaceAll("?", "F")].map((digits) => Number.parseInt(digits, 16));
  });
  return letters.values().some((letter) => spans.some(([low, high]) => low <= letter && letter <= high));
}

/** Writes the font's file into its rule. A font that can't be had is left out. */
async function embed({ cssText, parentStyleSheet }: CSSFontFaceRule): Promise<string> {
  const address = /url\("?([^")]+)"?\)/.exec(cssText)?.[1];
  if (address === undefined) return "";
  try {
    const response = await fetch(new URL(address, parentStyleSheet?.href ?? document.baseURI));
    if (!response.ok) throw new Error(`${address} has the status ${response.status}`);
    return cssText.replace(/src:[^;]*;/, `src: url("${await readAsDataUrl(await response.blob())}");`);
  } catch (error) {
    Logger.logWarning(FrontendLoggerCategory.Package, "A font is missing in a file of markup", { error });
    return "";
  }
}
