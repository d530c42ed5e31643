/** Returns the log category of one of the framework's classes. */
export function getLoggerCategory(className: string): string {
  return `UiFramework.${className}`;
}
