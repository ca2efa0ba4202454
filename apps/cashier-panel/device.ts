/** Which till this is: the browser, and the name that the restaurant gives to the place. Both outlive the page. */
import { deviceId } from '../shared/device-id.ts'
import { keep, kept } from '../shared/phone-memory.ts'

export const device = {
  id: deviceId(),
  /** "Caja 1"; null until somebody has named it. */
  terminal: kept('terminal_id') || null,
}

export function nameTerminal(name: string) {
  device.terminal = name
  keep('terminal_id', name)
  publishDevice()
}

/** Other pages' scripts and the console read them under these names. */
function publishDevice() {
  Object.assign(globalThis, { deviceId: device.id, currentTerminalId: device.terminal })
}
publishDevice()
