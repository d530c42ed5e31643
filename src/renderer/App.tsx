import { HostScreen } from "./host/HostScreen.tsx";
import { useHost } from "./host/useHost.ts";

export function App() {
  return <HostScreen host={useHost()} onReload={() => location.reload()} />;
}
