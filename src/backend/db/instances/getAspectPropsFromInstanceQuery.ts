/*
 * Builds an aspect's props from one selected instance: text is parsed, keys are renamed through
 * `EntoJsNames`, and the class name becomes `classFullName`.
 */
import { Base64EncodedString } from "#common/Base64EncodedString.ts";
import type { EntityProps } from "#common/element/EntityProps.ts";
import { EntoJsNames } from "#common/query/EntoJsNames.ts";
import { VarnixError } from "#common/VarnixError.ts";
import { VarnixStatus } from "#core/errors/VarnixStatus.ts";

/** Makes the record of an aspect from a whole instance that a query has selected, or from its JSON text. */
export function getAspectPropsFromInstanceQuery(rawInstance: unknown): EntityProps {
  const instance: unknown =
    typeof rawInstance === "string" ? JSON.parse(rawInstance, Base64EncodedString.reviver) : rawInstance;
  // `typeof null` is "object", so null needs its own test; the JSON text "null" ends here too.
  if (typeof instance !== "object" || instance === null)
    throw new VarnixError(VarnixStatus.BadRequest, "Expected an ElementAspect instance query to return an object");
  // The first letter is raised before the lookup, so `className` and `ClassName` come out as the
  // same key.
  const { className, ...props } = Object.fromEntries(
    Object.entries(instance).map(([key, value]) => [
      EntoJsNames.toJsName(key.charAt(0).toUpperCase() + key.slice(1)),
      value,
    ]),
  );
  if (typeof className !== "string")
    throw new VarnixError(VarnixStatus.BadRequest, "Expected an ElementAspect instance query to return a className");
  // A dot becomes a colon: "FundoCore.Subject" gives "FundoCore:Subject".
  return { ...props, classFullName: className.replace(".", ":") };
}
