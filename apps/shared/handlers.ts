/** Puts an app's handlers on `window`, for the scripts and consoles that reach them by name. */
export function publish(handlers: Record<string, (...given: never[]) => unknown>) {
  Object.assign(globalThis, handlers)
}
