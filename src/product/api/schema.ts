// What apps in the page import from "@lumaro/schema": the same as their backend parts.
export * from "#schema/api.ts";
