// What apps in the page import from "@glimmer/foundations": what kits of controls that bring their own styles stand on.

export { Icon } from "#ui/kit/icons/Icon.tsx";
export { PortalContext } from "#ui/kit/theme/PortalContext.ts";
export { loadStyles as unstable_loadStyles, Root } from "#ui/kit/theme/Root.tsx";
