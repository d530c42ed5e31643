import { CorvaneRequestError, extractCorvaneErrorBody } from "#clients/request/CorvaneRequestError.ts";
import type { Send, SendOptions } from "#clients/request/Send.ts";

/** The part of an answer that was asked for. */
export interface AccessControlAnswer<T> {
  readonly data?: T;
}

export interface MemberInvitation {
  readonly id: string;
  readonly email?: string;
  readonly invitedByEmail?: string;
  readonly status?: string;
}

/** A person in a project. */
export interface DaxelMember {
  readonly id: string;
  readonly displayName?: string;
  readonly email?: string;
  readonly roles?: readonly DaxelRole[];
}

/** What its holders may do in a project. */
export interface DaxelRole {
  readonly id: string;
  readonly displayName?: string;
  readonly permissions?: readonly string[];
}

/** People who get their roles in a project together. */
export interface DaxelGroup {
  readonly id: string;
  readonly name?: string;
  readonly roles?: readonly DaxelRole[];
}

/** A change of many members at once, which the service works on. */
export interface DaxelJob {
  readonly id: string;
  readonly status?: string;
}

/** What becomes the query of an address, such as `{ $skip: "0", $take: "100" }`. */
type QueryArguments = Readonly<Record<string, string>>;

const basePath = "/accesscontrol/daxels";

/** What people may do in projects, who belongs to them, and who is invited. */
export class AccessControlClient {
  readonly permissions: PermissionsClient;
  readonly roles: RolesClient;
  readonly groups: GroupsClient;
  readonly userMembers: UserMembersClient;
  readonly groupMembers: GroupMembersClient;
  readonly ownerMembers: OwnerMembersClient;
  readonly memberInvitations: MemberInvitationsClient;
  readonly daxelJobs: DaxelJobsClient;

  constructor(send: Send) {
    this.permissions = new PermissionsClient(send);
    this.roles = new RolesClient(send);
    this.groups = new GroupsClient(send);
    this.userMembers = new UserMembersClient(send);
    this.groupMembers = new GroupMembersClient(send);
    this.ownerMembers = new OwnerMembersClient(send);
    this.memberInvitations = new MemberInvitationsClient(send);
    this.daxelJobs = new DaxelJobsClient(send);
  }
}

class BaseClient {
  private readonly send: Send;

  constructor(send: Send) {
    this.send = send;
  }

  /** Returns one property of the answer; nothing when none is named. */
  protected async request<T>(
    accessToken: string,
    method: SendOptions["method"],
    path: string,
    property?: string,
  ): Promise<AccessControlAnswer<T>> {
    const response = await this.send("api", basePath + path, { method, accessToken, accept: "application/json" });
    const body = response.status === 204 ? undefined : await response.json().catch(() => undefined);
    if (response.ok) return { data: property ? Object(body)[property] : undefined };
    const errorBody = extractCorvaneErrorBody(body);
    const message = errorBody?.message ?? `The access-control service answered ${response.status}`;
    throw new CorvaneRequestError({ message, response, errorBody });
  }

  /** Returns one of the lists that a project has. */
  protected list<T>(
    accessToken: string,
    daxelId: string,
    path: string,
    property: string,
    arg?: QueryArguments,
  ): Promise<AccessControlAnswer<T[]>> {
    const query = arg ? `?${new URLSearchParams(arg)}` : "";
    return this.request(accessToken, "GET", `/${encodeURIComponent(daxelId)}/${path}${query}`, property);
  }
}

export class PermissionsClient extends BaseClient {
  /** What the signed-in user may do in the whole account. */
  getPermissionsAsync(accessToken: string): Promise<AccessControlAnswer<string[]>> {
    return this.request(accessToken, "GET", "/permissions", "permissions");
  }

  /** What the signed-in user may do in a project. */
  getDaxelPermissionsAsync(accessToken: string, daxelId: string): Promise<AccessControlAnswer<string[]>> {
    return this.request(accessToken, "GET", `/${encodeURIComponent(daxelId)}/permissions`, "permissions");
  }
}

export class RolesClient extends BaseClient {
  queryDaxelRolesAsync(accessToken: string, daxelId: string, arg?: QueryArguments) {
    return this.list<DaxelRole>(accessToken, daxelId, "roles", "roles", arg);
  }
}

export class GroupsClient extends BaseClient {
  queryDaxelGroupsAsync(accessToken: string, daxelId: string, arg?: QueryArguments) {
    return this.list<DaxelGroup>(accessToken, daxelId, "groups", "groups", arg);
  }
}

export class UserMembersClient extends BaseClient {
  queryDaxelUserMembersAsync(accessToken: string, daxelId: string, arg?: QueryArguments) {
    return this.list<DaxelMember>(accessToken, daxelId, "members/users", "members", arg);
  }
}

export class GroupMembersClient extends BaseClient {
  queryDaxelGroupMembersAsync(accessToken: string, daxelId: string, arg?: QueryArguments) {
    return this.list<DaxelGroup>(accessToken, daxelId, "members/groups", "members", arg);
  }
}

export class OwnerMembersClient extends BaseClient {
  queryDaxelOwnerMembersAsync(accessToken: string, daxelId: string, arg?: QueryArguments) {
    return this.list<DaxelMember>(accessToken, daxelId, "members/owners", "members", arg);
  }
}

export class DaxelJobsClient extends BaseClient {
  queryDaxelJobsAsync(accessToken: string, daxelId: string, arg?: QueryArguments) {
    return this.list<DaxelJob>(accessToken, daxelId, "jobs", "jobs", arg);
  }
}

export class MemberInvitationsClient extends BaseClient {
  queryDaxelMemberInvitationsAsync(accessToken: string, daxelId: string, arg?: QueryArguments) {
    return this.list<MemberInvitation>(accessToken, daxelId, "members/invitations", "invitations", arg);
  }

  deleteDaxelMemberInvitationAsync(
    accessToken: string,
    daxelId: string,
    invitationId: string,
  ): Promise<AccessControlAnswer<never>> {
    const path = `/${encodeURIComponent(daxelId)}/members/invitations/${encodeURIComponent(invitationId)}`;
    return this.request(accessToken, "DELETE", path);
  }
}
