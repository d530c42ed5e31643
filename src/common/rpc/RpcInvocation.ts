import { CommonLoggerCategory } from "#common/CommonLoggerCategory.ts";
import { isModelToken, type VarnixRpcProps } from "#common/element/VarnixRpcProps.ts";
import { describeError } from "#common/ipc/ipcErrors.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneError } from "#core/errors/CorvaneError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";
import { RpcInterfaceStatus } from "#core/errors/RpcInterfaceStatus.ts";
import { StatusCategory } from "#core/errors/StatusCategory.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";
import { Logger } from "#core/logging/Logger.ts";
import { AbandonedError } from "#core/time/AbandonedError.ts";
import { RpcConfiguration } from "./RpcConfiguration.ts";
import {
  NoContentError,
  RpcControlResponse,
  type RpcManagedStatus,
  RpcNotFoundResponse,
  RpcPendingResponse,
} from "./RpcControlResponse.ts";
import type { RpcInterface } from "./RpcInterface.ts";
import { RpcMarshaling, RpcSerializedValue } from "./RpcMarshaling.ts";
import { RpcOperation } from "./RpcOperation.ts";
import type { RpcProtocol, RpcRequestFulfillment, SerializedRpcRequest } from "./RpcProtocol.ts";
import { RpcProtocolEvent } from "./RpcProtocolEvent.ts";
import { currentRpcProtocolVersion, RpcProtocolVersion } from "./RpcProtocolVersion.ts";
import { RpcRegistry } from "./RpcRegistry.ts";
import { CURRENT_INVOCATION } from "./RpcRegistryKeys.ts";
import { RpcRequestStatus } from "./RpcRequestStatus.ts";

/** On whose behalf an operation runs. */
export interface RpcActivity {
  readonly activityId: string;
  readonly applicationId: string;
  readonly applicationVersion: string;
  readonly sessionId: string;
  readonly user?: string;
  readonly accessToken: string;
  readonly rpcMethod: string;
}

type ManagedOutcome = RpcManagedStatus["managedStatus"];

const statusOfOutcome = {
  pending: RpcRequestStatus.Pending,
  notFound: RpcRequestStatus.NotFound,
  noContent: RpcRequestStatus.NoContent,
} as const;

/** The serving side of one operation call. It starts at once, and always ends with a fulfilment. */
export class RpcInvocation {
  /** Runs an operation for an activity. The backend replaces it, to know whom it works for. */
  static runActivity: (activity: RpcActivity, fn: () => unknown) => unknown = (_activity, fn) => fn();

  readonly protocol: RpcProtocol;
  readonly request: SerializedRpcRequest;
  /** Absent when the request names none that exists. */
  operation: RpcOperation | undefined;
  /** The operation's value, or the error that it failed with. */
  readonly result: Promise<unknown>;
  readonly fulfillment: Promise<RpcRequestFulfillment>;
  /** Milliseconds. */
  readonly arrived = Date.now();
  departed = 0;

  private threw = false;
  private outcome: ManagedOutcome | undefined;

  constructor(protocol: RpcProtocol, request: SerializedRpcRequest) {
    this.protocol = protocol;
    this.request = request;
    this.result = this.run().catch((error: unknown) => {
      this.threw = true;
      return error;
    });
    this.fulfillment = this.result.then((value) =>
      this.threw ? this.fulfillRejected(value) : this.fulfillResolved(value),
    );
  }

  /** The invocation last started on an implementation, until it is answered. */
  static current(implementation: RpcInterface): RpcInvocation | undefined {
    return implementation[CURRENT_INVOCATION];
  }

  /** The activity for the log: without the token and the user. */
  static sanitizeForLog(activity: RpcActivity | undefined): object | undefined {
    if (!activity) return undefined;
    const { activityId, sessionId, applicationId, applicationVersion, rpcMethod } = activity;
    return {
      ActivityId: activityId,
      SessionId: sessionId,
      ApplicationId: applicationId,
      ApplicationVersion: applicationVersion,
      rpcMethod,
    };
  }

  /** Whether two tokens denote the same model. */
  static compareTokens(a: VarnixRpcProps, b: VarnixRpcProps): boolean {
    return (
      a.key === b.key &&
      a.daxelId === b.daxelId &&
      a.varnixId === b.varnixId &&
      (a.changeset?.id ?? "") === (b.changeset?.id ?? "")
    );
  }

  get status(): RpcRequestStatus {
    if (this.threw) return RpcRequestStatus.Rejected;
    return this.outcome ? statusOfOutcome[this.outcome] : RpcRequestStatus.Resolved;
  }

  /** May make an unknown operation known; returns whether to look again. */
  protected handleUnknownOperation(_error: unknown): boolean {
    return false;
  }

  /** Whether this client understands "no content". */
  protected supportsNoContent(): boolean {
    return (this.request.protocolVersion ?? 0) >= RpcProtocolVersion.IntroducedNoContent;
  }

  private async run(): Promise<unknown> {
    const operation = this.findOperation();
    this.operation = operation;
    const { request, protocol } = this;
    const activity: RpcActivity = {
      activityId: request.id,
      applicationId: request.applicationId,
      applicationVersion: request.applicationVersion,
      sessionId: request.sessionId,
      user: request.user,
      accessToken: request.authorization,
      rpcMethod: operation.operationName,
    };
    protocol.events.raiseEvent(RpcProtocolEvent.RequestReceived, this);
    const parameters = this.applyPolicies(
      operation,
      request.parametersOverride ?? RpcMarshaling.deserialize(protocol, request.parameters) ?? [],
    );
    const implementation = RpcRegistry.instance.getImplForInterface(operation.interfaceDefinition);
    implementation[CURRENT_INVOCATION] = this;
    const method = (implementation as unknown as Record<string, unknown>)[operation.operationName];
    if (typeof method !== "function")
      throw new VarnixError(
        CorvaneStatus.ERROR,
        `RPC interface class "${implementation.constructor.name}" does not implement operation "${operation.operationName}".`,
      );
    try {
      return await RpcInvocation.runActivity(activity, () => method.apply(implementation, parameters));
    } catch (error) {
      // Such as for a model that was closed meanwhile.
      const isOrdinary = [RpcControlResponse, NoContentError, AbandonedError].some((type) => error instanceof type);
      if (!isOrdinary)
        Logger.logError(CommonLoggerCategory.RpcInterfaceBackend, "Error in RPC operation", () => ({
          error: CorvaneError.getErrorProps(error),
        }));
      throw error;
    }
  }

  private findOperation(): RpcOperation {
    try {
      return this.lookupOperation();
    } catch (error) {
      if (this.handleUnknownOperation(error)) return this.lookupOperation();
      throw error;
    }
  }

  private lookupOperation(): RpcOperation {
    const { interfaceDefinition: name, interfaceVersion: frontend, operationName } = this.request.operation;
    const operation = RpcOperation.lookup(name, operationName);
    const backend = operation.interfaceVersion;
    if (!operation.interfaceDefinition.isVersionCompatible(backend, frontend))
      throw new VarnixError(
        RpcInterfaceStatus.IncompatibleVersion,
        `Backend version ${backend} does not match frontend version ${frontend} for RPC interface ${name}.`,
      );
    return operation;
  }

  /** The parameters, with the model tokens that the request's route implies. */
  private applyPolicies(operation: RpcOperation, parameters: unknown): unknown[] {
    if (!Array.isArray(parameters))
      throw new VarnixError(VarnixStatus.BadRequest, `The parameters of "${operation.operationName}" are not a list`);
    if (!this.protocol.checkToken || operation.policy.allowTokenMismatch) return parameters;
    return parameters.map((parameter: unknown) => {
      if (!isModelToken(parameter)) return parameter;
      const inflated = this.protocol.inflateToken(parameter, this.request);
      if (RpcInvocation.compareTokens(parameter, inflated)) return inflated;
      const message = "VarnixRpcProps mismatch detected for this request.";
      if (RpcConfiguration.throwOnTokenMismatch) throw new VarnixError(VarnixStatus.BadRequest, message);
      Logger.logWarning(CommonLoggerCategory.RpcInterfaceBackend, message);
      return inflated;
    });
  }

  private fulfillResolved(value: unknown): RpcRequestFulfillment {
    let result = RpcSerializedValue.create();
    try {
      if (!this.protocol.carriesObjects) result = RpcMarshaling.serialize(this.protocol, value);
    } catch (error) {
      return this.fulfillRejected(error); // The operation answered what can't be written as JSON.
    }
    this.protocol.events.raiseEvent(RpcProtocolEvent.BackendResponseCreated, this);
    return this.fulfill(result, value);
  }

  private fulfillRejected(reason: unknown): RpcRequestFulfillment {
    this.departed = Date.now();
    const description = describeError(reason, RpcConfiguration.developmentMode);
    const result = RpcMarshaling.serialize(this.protocol, description);
    this.threw = false;
    if (reason instanceof RpcPendingResponse) {
      this.outcome = "pending";
      result.objects = reason.message;
      this.protocol.events.raiseEvent(RpcProtocolEvent.BackendReportedPending, this);
    } else if (CorvaneError.isError(reason, VarnixStatus.NoContent) && this.supportsNoContent()) {
      this.outcome = "noContent";
      this.protocol.events.raiseEvent(RpcProtocolEvent.BackendReportedNoContent, this);
    } else if (reason instanceof RpcNotFoundResponse) {
      this.outcome = "notFound";
      this.protocol.events.raiseEvent(RpcProtocolEvent.BackendReportedNotFound, this);
    } else {
      this.threw = true;
      this.protocol.events.raiseEvent(RpcProtocolEvent.BackendErrorOccurred, this);
    }
    return this.fulfill(result, reason);
  }

  private fulfill(result: RpcSerializedValue, rawResult: unknown): RpcRequestFulfillment {
    const { operation, outcome } = this;
    let raw = rawResult;
    let status = this.protocol.getCode(this.status);
    if (this.supportsStatusCategory()) {
      if (outcome) {
        const record = { daxelRpcCoreResponse: true, managedStatus: outcome } as const;
        result.objects = JSON.stringify({ ...record, responseValue: result.objects });
        raw = { ...record, responseValue: rawResult } satisfies RpcManagedStatus;
      } else if (this.threw) {
        status = getCategoryCode(rawResult) ?? status;
      }
    }
    this.releaseImplementation();
    return {
      result,
      rawResult: raw,
      status,
      id: this.request.id,
      interfaceName: operation?.interfaceDefinition.interfaceName ?? "",
      allowCompression: operation?.policy.allowResponseCompression ?? true,
    };
  }

  private supportsStatusCategory(): boolean {
    const { IntroducedStatusCategory } = RpcProtocolVersion;
    return (
      this.protocol.supportsStatusCategory &&
      currentRpcProtocolVersion >= IntroducedStatusCategory &&
      (this.request.protocolVersion ?? 0) >= IntroducedStatusCategory
    );
  }

  private releaseImplementation(): void {
    const name = this.operation?.interfaceDefinition.interfaceName;
    const implementation = name === undefined ? undefined : RpcRegistry.instance.implementations.get(name);
    if (implementation?.[CURRENT_INVOCATION] === this) implementation[CURRENT_INVOCATION] = undefined;
  }
}

/** The code of an error's category; `undefined` when a handler of categories fails. */
function getCategoryCode(error: unknown): number | undefined {
  try {
    return StatusCategory.for(error).code;
  } catch (failure) {
    Logger.logError(CommonLoggerCategory.RpcInterfaceBackend, failure);
    return undefined;
  }
}
