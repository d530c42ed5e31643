import createCache, { type EmotionCache } from "@emotion/cache";
import { CacheProvider } from "@emotion/react";
import { ThemeProvider as MuiThemeProvider } from "@mui/material/styles";
import {
  type ComponentPropsWithRef,
  type ElementType,
  type ReactNode,
  useCallback,
  useContext,
  useMemo,
  useState,
} from "react";
import { createPortal } from "react-dom";
import { getOwnerDocument } from "#ui/kit/foundation/documents.ts";
import { joinClasses } from "#ui/kit/foundation/joinClasses.ts";
import { useMediaQuery } from "#ui/kit/foundation/useMediaQuery.ts";
import { useRefs } from "#ui/kit/foundation/useRefs.ts";
import { Toaster, ToastProvider } from "#ui/kit/overlay/Toaster.tsx";
import { useIsScreenFilled, usePopoverApi } from "#ui/kit/overlay/usePopoverApi.ts";
import { FallbackStyles } from "./FallbackStyles.tsx";
import { type FutureFlags, FutureFlagsProvider, useFutureFlag } from "./FutureFlags.tsx";
import { muiTheme } from "./muiTheme.ts";
import { PortalContext } from "./PortalContext.ts";
import { SynchronizeTheme, type ThemeAttributes } from "./SynchronizeTheme.tsx";
import { ThemeContext, type ThemeContextValue, type ThemeOptions, type ThemeRequest } from "./ThemeContext.ts";
import { useParentThemeAndContext } from "./useParentThemeAndContext.ts";
import { useRootFontSizeWarning } from "./useRootFontSizeWarning.ts";
import "./tokens.css";
import "./root.css";

export interface ThemeProviderProps extends ComponentPropsWithRef<"div"> {
  /** "inherit" when absent. Without a theme around it, that is the system's. */
  readonly theme?: ThemeRequest;
  readonly themeOptions?: ThemeOptions;
  readonly future?: FutureFlags;
  /** Holds what opens above the page, such as menus. A root in a window of its own names an element there. */
  readonly portalContainer?: HTMLElement;
  /** Brings the styles along into a window that has none. */
  readonly includeCss?: boolean;
  /** What the root is drawn as. Attributes that aren't listed here are handed on to it. */
  readonly as?: ElementType;
  readonly children?: ReactNode;
}

/** The theme root: everything of the kit is drawn inside one, and takes its colours from it. */
export function ThemeProvider({
  theme = "inherit",
  themeOptions = {},
  future,
  portalContainer,
  includeCss,
  as,
  ref,
  children,
  ...attributes
}: ThemeProviderProps) {
  const [root, setRoot] = useState<HTMLElement | null>(null);
  const [portals, setPortals] = useState<HTMLElement | null>(null);
  const rootRef = useRefs<HTMLElement>(ref as React.Ref<HTMLElement> | undefined, setRoot);
  // Takes the element as well, because a root without a context finds its theme in the DOM around
  // it, which is known only after mounting.
  const parent = useParentThemeAndContext(root);
  useRootFontSizeWarning();

  // Ends as "light", "dark" or "os", never "inherit": nested in a dark root it is "dark", with
  // nothing around it "os".
  const request = theme === "inherit" ? (parent.theme ?? "os") : theme;
  // Contrast is inherited only together with the theme. A nested root with `theme="light"` and no
  // option of its own gets `undefined`, so the system decides even inside a root with high
  // contrast.
  const highContrast = themeOptions.highContrast ?? (theme === "inherit" ? parent.highContrast : undefined);
  // Depends on the two plain values and not on `themeOptions`, whose default is a new object on
  // each render. `applyBackground` and `synchronizeThemeToRoot` are left out, so nested roots
  // don't inherit them.
  const context = useMemo<ThemeContextValue>(
    () => ({ theme: request, themeOptions: { highContrast } }),
    [request, highContrast],
  );
  // `undefined` means that no provider is around, `null` that the one around has no holder mounted
  // yet. A root whose container is in another window than the outer holder isn't within it, and
  // gets a toaster of its own.
  const outerPortals = useContext(PortalContext);
  const container = portalContainer ?? outerPortals ?? root;
  // One toaster a window.
  const isWithin = outerPortals !== undefined && container?.ownerDocument === outerPortals?.ownerDocument;

  return (
    <FutureFlagsProvider value={future}>
      <ThemeContext value={context}>
        <PortalContext value={portals}>
          <LibraryTheme portals={portals}>
            <ToastProvider inherit={isWithin}>
              <ThemeRoot
                {...attributes}
                as={as}
                ref={rootRef}
                theme={request}
                themeOptions={{ ...themeOptions, highContrast }}
              >
                {includeCss && root && <FallbackStyles root={root} />}
                {children}
                {container &&
                  createPortal(
                    <PortalRoot ref={setPortals} theme={request} highContrast={highContrast} isOutermost={!isWithin}>
                      {!isWithin && <Toaster />}
                    </PortalRoot>,
                    container,
                  )}
              </ThemeRoot>
            </ToastProvider>
          </LibraryTheme>
        </PortalContext>
      </ThemeContext>
    </FutureFlagsProvider>
  );
}

interface ThemeRootProps extends ComponentPropsWithRef<"div"> {
  readonly theme: "light" | "dark" | "os";
  readonly themeOptions: ThemeOptions;
  readonly as?: ElementType;
}

/** The element that is marked with the theme. */
export function ThemeRoot({
  theme,
  themeOptions: { highContrast, applyBackground, synchronizeThemeToRoot },
  as: Root = "div",
  className,
  ref,
  children,
  ...attributes
}: ThemeRootProps) {
  const [ownerDocument, setDocument] = useState<Document>();
  // Has to keep its identity: React calls a changed ref callback with `null` and then with the
  // element again, and each call here sets state.
  const keepDocument = useCallback((element: HTMLElement | null) => setDocument(element?.ownerDocument), []);
  const rootRef = useRefs<HTMLElement>(ref as React.Ref<HTMLElement> | undefined, keepDocument);
  // "os" is resolved here once, so the root and the body are marked with the same values.
  const marks = useThemeAttributes(theme, highContrast);
  const classes = joinClasses("dxu-root", applyBackground && "dxu-root-background", className);
  // The marks come after the caller's attributes, so a `data-dxu-theme` that is passed in can't
  // replace the resolved one.
  return (
    <Root {...attributes} {...marks} ref={rootRef} className={classes}>
      {synchronizeThemeToRoot && (
        <SynchronizeTheme
          theme={marks["data-dxu-theme"]}
          contrast={marks["data-dxu-contrast"]}
          ownerDocument={ownerDocument}
        />
      )}
      {children}
    </Root>
  );
}

interface PortalRootProps {
  readonly theme: "light" | "dark" | "os";
  readonly highContrast: boolean | undefined;
  readonly isOutermost: boolean;
  readonly ref: React.Ref<HTMLDivElement>;
  readonly children: ReactNode;
}

/** Holds popups and dialogs. It has the theme too, since it may stand outside of the root. */
function PortalRoot({ theme, highContrast, isOutermost, ref, children }: PortalRootProps) {
  const [element, setElement] = useState<HTMLElement | null>(null);
  // Together they keep their order, also above what fills the screen.
  const isLifted = useIsScreenFilled(getOwnerDocument(element)) && isOutermost;
  const popover = usePopoverApi({ element, open: isLifted || undefined });
  return (
    <div
      {...(isLifted && popover)}
      {...useThemeAttributes(theme, highContrast)}
      ref={useRefs(ref, setElement)}
      className="dxu-root dxu-portals"
    >
      {children}
    </div>
  );
}

function useThemeAttributes(theme: "light" | "dark" | "os", highContrast: boolean | undefined): ThemeAttributes {
  const prefersDark = useMediaQuery("(prefers-color-scheme: dark)");
  const prefersContrast = useMediaQuery("(prefers-contrast: more)");
  // Both callers are drawn below `FutureFlagsProvider`, so the flags in a root's own `future`
  // count for its marks.
  const hasBridge = useFutureFlag("themeBridge") === true;
  // With "os", a system that prefers dark gives "dark". A `highContrast` of `false` holds even
  // where the system asks for more contrast, since `??` falls back only for `undefined` and
  // `null`.
  return {
    "data-dxu-theme": theme === "dark" || (theme === "os" && prefersDark) ? "dark" : "light",
    "data-dxu-contrast": (highContrast ?? prefersContrast) ? "high" : "default",
    ...(hasBridge && { "data-dxu-bridge": "true" }),
  };
}

/** Gives `@mui/material` our look, its popups the same place as ours, and its styles a home in the window of the root. */
function LibraryTheme({ portals, children }: { readonly portals: HTMLElement | null; readonly children: ReactNode }) {
  // Built again when the holder appears, as `container` closes over it. The three entries replace
  // those of the same name in `muiTheme.components` as a whole, so other defaults for them have to
  // be merged in here.
  const theme = useMemo(() => {
    const container = () => portals;
    const inPortals = { defaultProps: { container } };
    return {
      ...muiTheme,
      components: { ...muiTheme.components, MuiModal: inPortals, MuiPopover: inPortals, MuiPopper: inPortals },
    };
  }, [portals]);
  // Without a storage manager the library doesn't keep a colour mode in local storage: the theme
  // roots decide it.
  return (
    <CacheProvider value={getStyleCache(getOwnerDocument(portals))}>
      <MuiThemeProvider theme={theme} storageManager={null}>
        {children}
      </MuiThemeProvider>
    </CacheProvider>
  );
}

/** The styles of `@mui/material` in each window. */
const styleCaches = new WeakMap<Document, EmotionCache>();

/**
 * Roots in the same document share one cache, so a rule isn't inserted once for each root. The
 * cache writes its style elements into the head of the given document, because styles in one
 * window don't reach elements in another. The weak map doesn't keep the document of a closed
 * window alive.
 */
function getStyleCache(ownerDocument: Document): EmotionCache {
  const existing = styleCaches.get(ownerDocument);
  if (existing) return existing;
  const cache = createCache({ key: "mui", container: ownerDocument.head });
  styleCaches.set(ownerDocument, cache);
  return cache;
}
