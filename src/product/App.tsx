import { useLayoutEffect, useSyncExternalStore } from "react";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { LocalizationContext } from "#ui/kit/foundation/LocalizationContext.ts";
import { Root } from "#ui/kit/theme/Root.tsx";
import { ThemeProvider } from "#ui/kit/theme/ThemeProvider.tsx";
import { useHome } from "./home/useHome.tsx";
import { useHost } from "./host/useHost.ts";
import { MainScreen } from "./MainScreen.tsx";
import { useModel } from "./model/useModel.ts";
import { ThemeService } from "./theme/ThemeService.ts";

const subscribe = (onChange: () => void) => ThemeService.onThemeChanged.addListener(onChange);

export function App() {
  const model = useModel();
  const home = useHome(model);
  const theme = useSyncExternalStore(subscribe, () => ThemeService.theme);
  // What lies behind everything, such as scroll bars, has the colours of the page's root.
  useLayoutEffect(() => {
    document.documentElement.style.colorScheme = theme;
  }, [theme]);
  return (
    <LocalizationContext value={DaxelLumaroLocalization.instance}>
      <ThemeProvider
        as={Root}
        theme={theme}
        themeOptions={{ applyBackground: true, synchronizeThemeToRoot: true }}
        future={{ themeBridge: true }}
        className="fillScreen"
      >
        <MainScreen host={useHost()} model={model} home={home} onReload={() => location.reload()} />
      </ThemeProvider>
    </LocalizationContext>
  );
}
