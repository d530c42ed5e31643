import { text } from "#product/texts.ts";
import { useHostState } from "./HostContext.ts";
import "./NetworkField.css";

/** Says whether the cloud services can be reached. */
export function NetworkField() {
  const { isOnline } = useHostState().host;
  const network = isOnline === undefined ? "waiting" : isOnline ? "online" : "offline";
  return (
    <span role="status" className={`network ${network}`}>
      {text(`status.${network}`)}
    </span>
  );
}
