import { UnexpectedErrors } from "#core/errors/UnexpectedErrors.ts";
import { type Listener, QoEvent } from "./QoEvent.ts";

/** An event whose listeners may be asynchronous. A raise doesn't wait for them; their failures are reported all the same. */
export class AsyncQoEvent<T extends Listener = () => void> extends QoEvent<T> {
  protected override call(listener: T, scope: object | undefined, args: Parameters<T>): unknown {
    const result = super.call(listener, scope, args);
    if (result instanceof Promise) result.catch((error: unknown) => UnexpectedErrors.handle(error));
    return result;
  }
}
