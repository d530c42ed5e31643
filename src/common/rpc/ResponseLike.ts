/*
 * Wraps a value that is already at hand, so reading it converts nothing: the three supported
 * readers resolve to the same value, whatever their names promise. Reading doesn't use up the body
 * either, so it can be repeated.
 */
import { VarnixError } from "#common/VarnixError.ts";
import { CorvaneStatus } from "#core/errors/CorvaneStatus.ts";

/** A value in the shape of a web response, for callers that want the raw answer of a request. */
export class ResponseLike {
  private readonly value: unknown;
  readonly body = null;
  readonly bodyUsed = false;
  readonly redirected = false;
  readonly status: number = 200;
  readonly statusText = "";
  readonly type = "basic";
  readonly url = "";

  constructor(value: unknown) {
    this.value = value;
  }

  get ok(): boolean {
    return this.status >= 200 && this.status <= 299;
  }

  async arrayBuffer(): Promise<unknown> {
    return this.value;
  }

  async json(): Promise<unknown> {
    return this.value;
  }

  async text(): Promise<unknown> {
    return this.value;
  }

  async blob(): Promise<never> {
    return notImplemented();
  }

  async formData(): Promise<never> {
    return notImplemented();
  }

  /**
   * Throws as soon as it is read, whereas `blob` and `formData` return a promise that rejects.
   */
  get headers(): never {
    return notImplemented();
  }

  get trailer(): never {
    return notImplemented();
  }

  /**
   * Both share one value, so a change to an object inside shows in each.
   */
  clone(): ResponseLike {
    return new ResponseLike(this.value);
  }
}

function notImplemented(): never {
  throw new VarnixError(CorvaneStatus.ERROR, "Not implemented.");
}
