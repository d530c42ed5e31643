import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";

const links = new Map<string, HTMLLinkElement>();

/** Adds the styles of an app to the page, and waits until they are there. An app without styles starts, too. */
export async function tryToAddCssToDocument(cssPath: string): Promise<void> {
  const link = document.createElement("link");
  link.rel = "stylesheet";
  link.href = cssPath;
  links.set(cssPath, link);
  await new Promise((resolve) => {
    link.addEventListener("load", resolve);
    link.addEventListener("error", () => {
      Logger.logWarning(LogCategory.Frontend, `Failed to attach ${cssPath}`);
      removeCssFromDocument(cssPath);
      resolve(undefined);
    });
    document.head.append(link);
  });
}

export function removeCssFromDocument(cssPath: string): void {
  links.get(cssPath)?.remove();
  links.delete(cssPath);
}
