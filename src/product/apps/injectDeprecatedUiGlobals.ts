import { expectNotNull } from "#core/expectDefined.ts";
import { extendBarrel } from "./extendBarrel.ts";

type Module = Readonly<Record<string, unknown>>;

const styleSystem = "@mui/system";

/** Puts shared libraries onto a window, for older apps that read them there instead of importing them. */
export async function injectDeprecatedUiGlobals(window: object): Promise<void> {
  const [system, foundations, secretInternals, mui, ...systemParts] = await Promise.all(
    [
      styleSystem,
      "@glimmer/foundations",
      "@glimmer/foundations/secret-internals",
      "@glimmer/mui",
      ...listSharedLibraries().filter((name) => name.startsWith(`${styleSystem}/`)),
    ].map(importShared),
  );
  Object.assign(window, {
    _muiSystem: extendBarrel(system, ...systemParts),
    _glimmerFoundations: foundations,
    _glimmerFoundationsSecretInternals: secretInternals,
    _glimmerMui: mui,
  });
}

/** The browser finds the page's own copy by the import map. */
function importShared(name: string): Promise<Module> {
  return import(/* @vite-ignore */ name);
}

function listSharedLibraries(): string[] {
  const map = expectNotNull(document.querySelector('script[type="importmap"]'), "The page has no import map");
  return Object.keys(JSON.parse(map.textContent ?? "").imports);
}
