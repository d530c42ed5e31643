/*
 * Puts the product's window together: the hooks supply the model, the home view and the host, and
 * the main screen gets them as props. Around it lie the providers for texts and theme, the menu of
 * text fields, and the wrappers for updates, stored state and shutdown. The display of global
 * errors stands beside the shutdown guard, not within it.
 */
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { ThemeManager } from "#ui/framework/ThemeManager.tsx";
import { LocalizationContext } from "#ui/kit/foundation/LocalizationContext.ts";
import { TextFieldMenu } from "#ui/kit/overlay/TextFieldMenu.tsx";
import { UiStateStorageHandler } from "#ui/stage/state/UiStateStorageHandler.tsx";
import { AppsActivating } from "./apps/AppsActivating.tsx";
import { ShutdownGuard } from "./apps/ShutdownGuard.tsx";
import { GlobalError } from "./errors/GlobalError.tsx";
import { useHome } from "./home/useHome.tsx";
import { reload, useHost } from "./host/useHost.ts";
import { LumaroIpcApp } from "./ipc/LumaroIpcApp.ts";
import { reportFailure } from "./logging/reportFailure.ts";
import { MainScreen } from "./MainScreen.tsx";
import { useModel } from "./model/useModel.ts";
import { LumaroUpdateWrapper } from "./updates/LumaroUpdateWrapper.tsx";

/**
 * Defined outside the component, so it stays the same function from render to render. The menu
 * doesn't wait for it; a failed paste goes to the log of failures.
 */
const paste = () => void LumaroIpcApp.callRoot.paste().catch(reportFailure);

export function App() {
  const model = useModel();
  const home = useHome(model);
  const host = useHost();
  return (
    <LocalizationContext value={DaxelLumaroLocalization.instance}>
      <ThemeManager>
        <TextFieldMenu onPaste={paste}>
          <LumaroUpdateWrapper>
            <UiStateStorageHandler>
              <ShutdownGuard>
                <MainScreen host={host} model={model} home={home} onReload={() => reload(host)} />
                <AppsActivating />
              </ShutdownGuard>
              <GlobalError />
            </UiStateStorageHandler>
          </LumaroUpdateWrapper>
        </TextFieldMenu>
      </ThemeManager>
    </LocalizationContext>
  );
}
