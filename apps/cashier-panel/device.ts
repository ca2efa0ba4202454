/** Which till this is: the browser, and the name that the restaurant gives to the place. Both outlive the page. */

export const device = {
  id: localStorage.getItem('device_id') || newId(),
  /** "Caja 1"; null until somebody has named it. */
  terminal: localStorage.getItem('terminal_id') || null,
}

try {
  localStorage.setItem('device_id', device.id)
} catch {}

/** Browsers offer the generator on secure pages only. */
function newId() {
  return crypto.randomUUID?.() ?? `dev-${Date.now()}-${Math.random().toString(36).slice(2)}`
}

export function nameTerminal(name: string) {
  device.terminal = name
  try {
    localStorage.setItem('terminal_id', name)
  } catch {}
  publishDevice()
}

/** Other pages' scripts and the console read them under these names. */
function publishDevice() {
  Object.assign(globalThis, { deviceId: device.id, currentTerminalId: device.terminal })
}
publishDevice()
