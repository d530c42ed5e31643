/*
 * Builds the options of the request listener: it opens the store, adds the samples, creates the
 * objects that hold state and merges the routes of the services into two tables. The route groups
 * get the same few objects, so they work on the same records, tokens and signatures. The steps
 * depend on each other: the store comes first, then what is built on it, then the routes.
 */
import { join } from "node:path";
import { getLocalServiceAddresses } from "#common/host/ServiceAddresses.ts";
import type { LoggerLevelsConfig } from "#core/logging/Logger.ts";
import { addSampleData, sampleDaxelId } from "./addSampleData.ts";
import { addSampleSite } from "./addSampleSite.ts";
import { createBlobRoutes, createContainerRoutes } from "./createContainerRoutes.ts";
import { createHubRoutes } from "./createHubRoutes.ts";
import { createIdentityRoutes, getSecret, type SignInTexts } from "./createIdentityRoutes.ts";
import { AppArchives, createArchiveRoutes, createMarketplaceRoutes } from "./createMarketplaceRoutes.ts";
import { createCheckpointRoutes, createModelRoutes } from "./createModelRoutes.ts";
import { createNamedVersionRoutes } from "./createNamedVersionRoutes.ts";
import { createPictureRoutes, createProjectEditRoutes } from "./createProjectEditRoutes.ts";
import { createProjectRoutes } from "./createProjectRoutes.ts";
import { createProvisioningRoutes } from "./createProvisioningRoutes.ts";
import { createRealityDataRoutes } from "./createRealityDataRoutes.ts";
import type { ServiceOptions } from "./createRequestListener.ts";
import { createSitePictureRoutes, createSiteRoutes } from "./createSiteRoutes.ts";
import { createWeatherRoutes, weatherTileRoutes } from "./createWeatherRoutes.ts";
import { Models } from "./Models.ts";
import { createMapRoutes } from "./maps/createMapRoutes.ts";
import { openStore } from "./openStore.ts";
import { Projects } from "./Projects.ts";
import { Rights } from "./Rights.ts";
import { SampleModel } from "./SampleModel.ts";
import { SignedAddresses } from "./SignedAddresses.ts";
import { Sites } from "./Sites.ts";
import { TokenStore } from "./TokenStore.ts";

/** With what the root starts the process. */
export interface LocalServicesOptions {
  /** The folder of the backends, where shared models lie too. */
  readonly folder: string;
  /** Where archives of apps lie. */
  readonly appFolders: readonly string[];
  /**
   * Has to carry the very host and port that requests name, or the listener answers 421; another
   * name for the same machine doesn't count.
   */
  readonly origin: string;
  /**
   * Compared as text with the `Origin` header, so it must not end with a slash.
   */
  readonly pageOrigin: string;
  readonly signInTexts: SignInTexts;
  readonly loggerLevels?: LoggerLevelsConfig;
}

/**
 * Puts all services together, over the records in a folder that other processes may use at the same time. `hostKey` is the
 * secret with which the host proves that it has begun a sign-in.
 */
export function createServices({
  folder,
  appFolders,
  origin,
  pageOrigin,
  signInTexts,
  hostKey,
}: LocalServicesOptions & { readonly hostKey: string }): ServiceOptions {
  const db = openStore(folder);
  const rights = new Rights(db);
  addSampleData(db, rights);
  const sites = new Sites(db);
  // The id ties the site to the sample project; the reality data answer with the same one.
  addSampleSite(sites, sampleDaxelId);
  const projects = new Projects(db, rights, origin);
  const models = new Models(db, folder, rights);
  // One signer serves both the routes that hand out addresses and `createBlobRoutes`. Signers with
  // different secrets wouldn't agree on a signature.
  const signed = new SignedAddresses(getSecret(db, "addresses"));
  const workFolder = join(folder, "services");
  const sample = new SampleModel(db, models, workFolder);
  // Goes to the checkpoint routes, which need no token, and to the model routes, which do, so that
  // both work with the same models and sample.
  const modelOptions = { sample, db, models, signed, origin, workFolder };
  const archives = new AppArchives(appFolders);
  // Shared by the sign-in routes and `findUser`, so that both look at the same tokens.
  const tokens = new TokenStore(db);
  const { issuer, clientId, redirectUris } = getLocalServiceAddresses(origin);
  // The listener tries the public table first, and within a table the first pattern that fits. Of
  // two equal keys the later group's handler wins, but it keeps the place of the earlier one, so
  // moving a group can change which handler answers.
  return {
    origin,
    pageOrigin,
    // The arrow keeps `tokens` as `this`; the bare method would be called on these options
    // instead.
    findUser: (accessToken) => tokens.findUser(accessToken),
    publicRoutes: {
      ...createArchiveRoutes(archives),
      ...createBlobRoutes(folder, signed),
      ...createCheckpointRoutes(modelOptions),
      ...createPictureRoutes(projects),
      ...createSitePictureRoutes(),
      ...weatherTileRoutes,
      "GET /health": () => undefined,
      ...createMapRoutes(origin),
      ...createIdentityRoutes({
        db,
        tokens,
        issuer,
        clientId,
        redirectUris,
        texts: signInTexts,
        hostKey,
        // `void` drops what `ensure` returns, so the page doesn't wait for the sample.
        onPageShown: () => void sample.ensure(),
      }),
    },
    routes: {
      ...createHubRoutes(models, workFolder),
      ...createProjectRoutes(db, projects, models),
      ...createProjectEditRoutes(db, projects, models),
      ...createProvisioningRoutes(db, projects),
      ...createModelRoutes(modelOptions),
      ...createNamedVersionRoutes(db, models, origin),
      ...createContainerRoutes(folder, rights, signed),
      ...createMarketplaceRoutes(db, archives, origin),
      ...createRealityDataRoutes(origin, signed),
      ...createSiteRoutes(sites, rights),
      ...createWeatherRoutes(origin, rights),
      // There are no service keys: who lacks one asks nobody.
      "GET /settings/*": () => ({ properties: {} }),
    },
  };
}
