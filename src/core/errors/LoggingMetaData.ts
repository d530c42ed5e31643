/** Details of a log record or an error: an object, or a function that builds one only when it is wanted. */
export type LoggingMetaData = object | (() => object | undefined) | undefined;
