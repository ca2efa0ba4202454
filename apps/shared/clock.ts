/** The time by the service's clock. A device's own may be wrong, and orders would then seem late, or long gone. */

let ahead = 0

export const serviceTime = () => Date.now() - ahead

/** Takes the time that an answer names, in whole seconds and a moment ago. */
export function hearTime(date: string | null) {
  const difference = Date.now() - Date.parse(date ?? '')
  if (Math.abs(difference - ahead) > 5000) ahead = difference
}
