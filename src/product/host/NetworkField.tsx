import { useConnectivityStatus } from "#product/state/useConnectivityStatus.ts";
import { text } from "#product/texts.ts";
import { useHostState } from "./HostContext.ts";
import "./NetworkField.css";

/** Says whether the cloud services can be reached, and whether they answer. */
export function NetworkField() {
  const { isOnline } = useHostState().host;
  const trouble = useConnectivityStatus((status) => status.trouble);
  const network = isOnline === undefined ? "waiting" : isOnline ? (trouble ?? "online") : "offline";
  return (
    <span role="status" className={`network ${network}`}>
      {text(`status.${network}`)}
    </span>
  );
}
