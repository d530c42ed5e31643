import { QueryClient } from "@tanstack/react-query";
import { ProjectsClient } from "#clients/provisioning/ProjectsClient.ts";
import { ProvisioningClient } from "#clients/provisioning/ProvisioningClient.ts";
import type { Send } from "#clients/request/Send.ts";
import { SiteClient } from "#clients/site/SiteClient.ts";
import type { CoordinateReferenceSystem } from "#common/geo/CoordinateReferenceSystem.ts";

export interface ProvisioningUser {
  readonly id: string;
  /** Whether the person may use every template, not only own ones. */
  readonly isAdministrator: boolean;
}

/** The services with which one person makes and changes projects, and what they have answered. */
export class ProvisioningServices {
  readonly user: ProvisioningUser;
  readonly provisioning: ProvisioningClient;
  readonly projects: ProjectsClient;
  readonly site: SiteClient;
  readonly getCoordinateSystems: () => Promise<readonly CoordinateReferenceSystem[]>;
  /** Asks also while there is no network: the services may be on this computer. Requests are repeated below it. */
  readonly queries = new QueryClient({
    defaultOptions: {
      queries: { networkMode: "always", refetchOnWindowFocus: false, retry: false },
    },
  });

  /** `getCoordinateSystems` knows all that models can be surveyed in. */
  constructor(
    send: Send,
    user: ProvisioningUser,
    getCoordinateSystems: () => Promise<readonly CoordinateReferenceSystem[]>,
  ) {
    this.user = user;
    this.getCoordinateSystems = getCoordinateSystems;
    this.provisioning = new ProvisioningClient(send);
    this.projects = new ProjectsClient(send);
    this.site = new SiteClient(send);
  }
}
