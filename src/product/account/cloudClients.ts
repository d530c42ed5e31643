/*
 * Builds the set of cloud clients once per page and hands the same set to later callers. The
 * clients send through one shared wrapper, which adds no retry or timeout of its own but has the
 * root check the network when a request is slow or fails. The result of that check goes to the
 * connectivity state, not to the caller of the request.
 */
import { FrontendVarnixsAccess } from "#clients/models/FrontendVarnixsAccess.ts";
import { RealityDataClient } from "#clients/models/RealityDataClient.ts";
import { VarnixsClient } from "#clients/models/VarnixsClient.ts";
import { CorvaneApi } from "#clients/projects/CorvaneApi.ts";
import { createSend } from "#clients/request/createSend.ts";
import { MarksClient } from "#clients/request/MarksClient.ts";
import { isNetworkError } from "#clients/request/retryOnNetworkErrors.ts";
import type { Send } from "#clients/request/Send.ts";
import { getHostBridge } from "#common/host/HostBridge.ts";
import { DaxelLumaroLocalization } from "#localization/DaxelLumaroLocalization.ts";
import { LumaroIpcApp } from "#product/ipc/LumaroIpcApp.ts";
import { checkConnectivity } from "./followConnectivity.ts";
import { getAuthorizationClient } from "./getAuthorizationClient.ts";

/** What the page asks the cloud services with. */
export interface CloudClients {
  readonly send: Send;
  /** Projects, rights, pictures and files of models. */
  readonly api: CorvaneApi;
  /** Shared models with their history. */
  readonly hub: VarnixsClient;
  readonly hubAccess: FrontendVarnixsAccess;
  readonly realityData: RealityDataClient;
  /** Favourites and recent ones. */
  readonly projectMarks: MarksClient;
  readonly modelMarks: MarksClient;
}

/** Requests that nobody answers fail only after minutes: people hear sooner that the services can't be reached. */
const silenceMs = 5000;

let clients: CloudClients | undefined;

/** The clients of this page; `undefined` in a build without cloud services. */
export function getCloudClients(): CloudClients | undefined {
  const { services: addresses, env } = getHostBridge()._rootProcess.initOptions;
  // Without addresses nothing is stored, so the next call looks at the options again.
  if (clients || !addresses) return clients;
  // The authorization client is looked up at each call, so a renewed token is used without
  // building the clients anew.
  const getAccessToken = (refused?: string) => getAuthorizationClient().getAccessToken(refused);
  const sendToService = createSend({ addresses, getAccessToken });
  const send: Send = async (...request) => {
    // The timer only starts a check; the request itself goes on and may still succeed.
    const timer = setTimeout(checkConnectivity, silenceMs);
    try {
      const response = await sendToService(...request);
      // A 503 leads to a check while a 404 doesn't, since that service did answer. Either response
      // goes back to the caller.
      if (response.status >= 500) checkConnectivity();
      return response;
    } catch (error) {
      if (isNetworkError(error)) checkConnectivity();
      throw error;
    } finally {
      // Without this, a request answered after 200 ms would still set off a check at 5000 ms.
      clearTimeout(timer);
    }
  };
  const api = new CorvaneApi({
    send,
    getAccessToken,
    translate: (key, defaultValue) => DaxelLumaroLocalization.translate(key, { defaultValue }),
    getFileSizeFromUrl: (url) => LumaroIpcApp.ipcCall.getFileSizeFromUrl(url),
    skipsLogin: Boolean(env.LUMARO_E2E_SKIP_LOGIN),
  });
  const hub = new VarnixsClient({ send, api: { baseUrl: `${addresses.api}/varnixs` } });
  clients = {
    send,
    api,
    hub,
    hubAccess: new FrontendVarnixsAccess(hub),
    realityData: new RealityDataClient(send, addresses.api),
    projectMarks: new MarksClient(send, "daxels"),
    modelMarks: new MarksClient(send, "varnixs"),
  };
  return clients;
}
