import { getHostBridge } from "#common/host/HostBridge.ts";
import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { FrameworkUiAdmin } from "#ui/popups/FrameworkUiAdmin.ts";
import { PopupManager } from "#ui/popups/PopupManager.tsx";

/** Offers the key-ins of developers with the others, where developer support is on. They are loaded when first needed. */
export class HostUiAdmin extends FrameworkUiAdmin {
  private lacksDeveloperTools = getHostBridge()._rootProcess.initOptions.isDevModeEnabled;

  override showKeyinPalette(): boolean {
    const isShown = super.showKeyinPalette();
    if (this.lacksDeveloperTools) this.addDeveloperTools().catch(UnexpectedErrors.handle);
    return isShown;
  }

  private async addDeveloperTools(): Promise<void> {
    this.lacksDeveloperTools = false;
    const { popups } = PopupManager;
    const { FrontendDevTools } = await import("#features/developer/FrontendDevTools.ts");
    await FrontendDevTools.initialize();
    // The palette may have been closed meanwhile.
    if (PopupManager.popups === popups) super.showKeyinPalette();
  }
}
