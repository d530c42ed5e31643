import type { ReactNode } from "react";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { useShutdownState } from "#product/state/useShutdownState.ts";
import { Button } from "#ui/kit/input/Button.tsx";
import { LoadingIndicator } from "#ui/kit/progress/Loading.tsx";
import "./ShutdownGuard.css";

const translate = (key: string) => DaxelLumaroLocalization.translate(`DaxelLumaro:${key}`);

/** Most windows close sooner. */
const patienceMs = 500;

/** Covers the page from the moment that its apps are ended: what people did there now would get lost. */
export function ShutdownGuard({ children }: { readonly children: ReactNode }) {
  const { isShuttingDown, closeNow } = useShutdownState();
  return (
    <>
      <div className="guarded-page" inert={isShuttingDown}>
        {children}
      </div>
      {isShuttingDown && (
        <LoadingIndicator
          className="shutting-down"
          size="large"
          showAfter={patienceMs}
          loadingMessage={
            <>
              {translate("progressMessage.shuttingDown")}
              {closeNow && <Button onClick={closeNow}>{translate("appClosing.close")}</Button>}
            </>
          }
        />
      )}
    </>
  );
}
