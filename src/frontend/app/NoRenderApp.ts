import { NullRenderSystem } from "#frontend/render/NullRenderSystem.ts";
import { EmptyLocalization } from "#localization/EmptyLocalization.ts";
import { VarnixApp, type VarnixAppOptions } from "./VarnixApp.ts";

/** For scripts and checks that need models, views and tools, but no pictures. Needs neither WebGL nor a page. */
export const NoRenderApp = {
  /** Starts `VarnixApp`, which then draws nothing. */
  async startup(options: VarnixAppOptions = {}): Promise<void> {
    const localization = options.localization ?? new EmptyLocalization();
    await VarnixApp.startup({ ...options, localization, renderSys: new NullRenderSystem(), noRender: true });
  },
};
