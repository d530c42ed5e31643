/*
 * Switches a class on the root element, on which the style sheet can act, and in end-to-end tests
 * also notes the choice where the test can read it.
 */
import { getHostBridge } from "#common/host/HostBridge.ts";
import { LogCategory } from "#common/host/LogCategory.ts";
import { Logger } from "#core/logging/Logger.ts";
import "./setTransparentBackground.css";

const transparentClassName = "transparent-window";

/** Lets what lies behind the page be seen through it, where the window can. */
export function setTransparentBackground(transparent: boolean): void {
  Logger.logInfo(LogCategory.Frontend, `Setting window transparency to ${transparent}`);
  const { classList } = document.documentElement;
  // When the class already says what is asked, neither the page nor the test's record is touched.
  if (classList.contains(transparentClassName) === transparent) return;
  classList.toggle(transparentClassName, transparent);
  if (!getHostBridge()._rootProcess.initOptions.env.LUMARO_IN_E2E_TESTS) return;
  const page = globalThis as { _exposedForE2eTest?: { customizeStartupOptions?: object } };
  // Both levels are copied before the new value, so other exposed things and other startup options
  // stay.
  page._exposedForE2eTest = {
    ...page._exposedForE2eTest,
    customizeStartupOptions: { ...page._exposedForE2eTest?.customizeStartupOptions, transparentWindow: transparent },
  };
}
