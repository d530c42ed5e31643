/*
 * Connects the state of host and model to the screen; reloading restarts the page.
 */
import { useHost } from "./host/useHost.ts";
import { MainScreen } from "./MainScreen.tsx";
import { useModel } from "./model/useModel.ts";

export function App() {
  return <MainScreen host={useHost()} model={useModel()} onReload={() => location.reload()} />;
}
