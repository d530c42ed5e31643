import { mapLayersTexts } from "#features/maps/mapLayersTexts.ts";
import { isSentInClear } from "#frontend/maps/imagery/httpOrigin.ts";
import { StatusMessage } from "#ui/kit/input/StatusMessage.tsx";

/** Warns, beside a field for a password, when others can read it on its way to the server. */
export function UnencryptedWarning({ url }: { readonly url: string }) {
  if (!isSentInClear(url)) return null;
  return (
    <StatusMessage status="warning" role="alert">
      {mapLayersTexts.translate("Messages.SignIn.unencrypted")}
    </StatusMessage>
  );
}
