import type { VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { RpcConfiguration } from "#common/rpc/RpcConfiguration.ts";
import type { RpcOperation } from "#common/rpc/RpcOperation.ts";
import { RpcProtocol, type SerializedRpcRequest } from "#common/rpc/RpcProtocol.ts";
import type { RpcRequest } from "#common/rpc/RpcRequest.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { WebAppRpcRequest } from "./WebAppRpcRequest.ts";

/** What the path of a request names. */
export interface RpcOperationPath {
  readonly interfaceDefinition: string;
  readonly operationName: string;
  readonly interfaceVersion: string;
  /** The parameters of a GET request, in base64; empty when they are in the body. */
  readonly encodedRequest: string;
}

export interface OpenApiPathParameter {
  readonly name: string;
  readonly in: "path";
  readonly required: boolean;
  readonly schema: { readonly type: "string" };
}

/**
 * RPC over HTTP. The last segment of a path is `<interface>-<version>-<operation>`; before it stand the ids of the model
 * that the call is about, each after its label: `/mode/0/daxel/<id>/varnix/<id>/changeset/<id>/`.
 */
export class CorvaneCloudRpcProtocol extends RpcProtocol {
  readonly requestType = WebAppRpcRequest;
  /** Put before the path of every request. Outside a page it names the server: `http://localhost:3001`. */
  pathPrefix = "";
  override checkToken = true;
  override supportsStatusCategory = true;
  override transferChunkThreshold = 4096;
  override protocolVersionHeaderName = "X-Protocol-Version";
  override serializedClientRequestContextHeaderNames = {
    id: "X-Correlation-Id",
    applicationId: "X-Application-Id",
    applicationVersion: "X-Application-Version",
    sessionId: "X-Session-Id",
    authorization: "Authorization",
  };

  /** The path that a request is sent to. */
  supplyPathForOperation({ interfaceDefinition, interfaceVersion, operationName }: RpcOperation, request: RpcRequest) {
    const token = request.operation.policy.token(request);
    const component = `${interfaceDefinition.interfaceName}-${interfaceVersion}-${operationName}`;
    return `${this.pathPrefix}${token ? toRoute(token) : ""}/${component}`;
  }

  /** The interface, version and operation that a path names, and the parameters in its query. */
  getOperationFromPath(path: string): RpcOperationPath {
    const url = new URL(path, "http://localhost");
    const component = splitPath(url.pathname).at(-1);
    if (component === undefined) throw invalidRequest(`"${path}" names no operation`);
    const encodedRequest = url.searchParams.get("parameters") ?? "";
    if (/[^A-Za-z0-9=+/$]/.test(encodedRequest)) throw invalidRequest("Malformed URL parameters detected.");
    const first = component.indexOf("-");
    const last = component.lastIndexOf("-");
    if (first < 0) throw invalidRequest(`"${component}" is not <interface>-<version>-<operation>`);
    return {
      interfaceDefinition: component.slice(0, first),
      interfaceVersion: component.slice(first + 1, last),
      operationName: component.slice(last + 1),
      encodedRequest,
    };
  }

  /** Describes the variable segments of an operation's path. */
  supplyPathParametersForOperation(_operation: RpcOperation): OpenApiPathParameter[] {
    const describe = (name: string, required: boolean) =>
      ({ name, in: "path", required, schema: { type: "string" } }) as const;
    return [
      describe("modeId", true),
      describe("daxelId", true),
      describe("varnixId", true),
      describe("changeSetId", false),
    ];
  }

  override inflateToken(token: VarnixRpcProps, request: SerializedRpcRequest): VarnixRpcProps {
    const segments = splitPath(new URL(request.path, "http://localhost").pathname);
    const read = (label: string) => {
      const index = segments.lastIndexOf(label, -3);
      return index < 0 ? undefined : decodeURIComponent(segments[index + 1]);
    };
    const varnixId = read("varnix");
    if (varnixId === undefined) return token;
    const changeSetId = read("changeset") ?? "";
    const changeset = changeSetId === (token.changeset?.id ?? "") ? token.changeset : { id: changeSetId };
    return { ...token, daxelId: read("daxel"), varnixId, changeset };
  }
}

export class CorvaneCloudRpcConfiguration extends RpcConfiguration {
  readonly protocol = new CorvaneCloudRpcProtocol(this);

  /** What a serving backend tells pages of other origins. */
  static accessControl = {
    allowOrigin: "*",
    allowMethods: "POST, GET, OPTIONS",
    allowHeaders:
      "Content-Type, Access-Control-Allow-Headers, Authorization, X-Requested-With, X-Correlation-Id, X-Session-Id, X-Application-Id, X-Application-Version, X-User-Id, X-Protocol-Version",
  };
}

function toRoute({ daxelId, varnixId, changeset }: VarnixRpcProps): string {
  if (!daxelId || !varnixId) return "";
  const segments = ["mode", "0", "daxel", daxelId, "varnix", varnixId];
  if (changeset?.id) segments.push("changeset", changeset.id);
  return `/${segments.map(encodeURIComponent).join("/")}`;
}

function splitPath(pathname: string): string[] {
  return pathname.split("/").filter((segment) => segment !== "");
}

function invalidRequest(reason: string): VarnixError {
  return new VarnixError(CorvaneStatus.ERROR, `Invalid request: ${reason}`);
}
