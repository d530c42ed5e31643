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

const basePath = "/accesscontrol/daxels";

/** What people may do in projects, and who is invited to them. */
export class AccessControlClient {
  readonly permissions: PermissionsClient;
  readonly memberInvitations: MemberInvitationsClient;

  constructor(send: Send) {
    this.permissions = new PermissionsClient(send);
    this.memberInvitations = new MemberInvitationsClient(send);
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

export class MemberInvitationsClient extends BaseClient {
  queryDaxelMemberInvitationsAsync(
    accessToken: string,
    daxelId: string,
    arg?: Readonly<Record<string, string>>,
  ): Promise<AccessControlAnswer<MemberInvitation[]>> {
    const query = arg ? `?${new URLSearchParams(arg)}` : "";
    const path = `/${encodeURIComponent(daxelId)}/members/invitations${query}`;
    return this.request(accessToken, "GET", path, "invitations");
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
