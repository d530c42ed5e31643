import { createSend } from "#clients/request/createSend.ts";
import { DaxelExtensionMarketplace } from "#root/apps/install/DaxelExtensionMarketplace.ts";
import { logCLIMessage } from "#root/cli/cliOutput.ts";
import type { MarketplaceAccess } from "#root/cli/installCommand.ts";
import { getLoggerLevels, getVerbosity } from "#root/cli/verbosity.ts";
import { getLumaroVersion } from "#root/files/getLumaroVersion.ts";
import { hostServices } from "#root/HostServices.ts";
import { RootLocalization } from "#root/localization/RootLocalization.ts";
import { openBrowser } from "#root/signin/openBrowser.ts";
import { startCloudServices } from "./startCloudServices.ts";

/** Lets a command use the marketplace. People sign in in their browser first, unless they have before. */
export async function openMarketplace(): Promise<MarketplaceAccess> {
  const loggerLevels = getLoggerLevels(getVerbosity());
  // There is no page that could ask them.
  const cloud = await startCloudServices({
    pageOrigin: "null",
    loggerLevels,
    openSignIn(address) {
      // Where no browser opens, people can copy it.
      logCLIMessage(RootLocalization.translateCli("cli.install.signIn", { address }));
      return openBrowser(address);
    },
  });
  const { signIn } = hostServices;
  if (!cloud || !signIn) throw new Error("This build has no marketplace: install the app from its file");
  await signIn.signIn();
  const accessToken = await signIn.getAccessToken();
  const { getAccessToken } = signIn;
  const marketplace = new DaxelExtensionMarketplace(
    createSend({ addresses: cloud.addresses, getAccessToken }),
    getLumaroVersion(),
  );
  return { marketplace, accessToken };
}
