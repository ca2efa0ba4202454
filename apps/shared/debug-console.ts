/**
 * A console on the page itself, for handsets that have none: `?debug=1` switches it on for this device until a page is
 * opened with `?debug=0`. Only where the service allows it, or any link could leave it on a waiter's handset for good.
 */
import { forget, keep, kept } from './phone-memory.ts'

const key = 'zv_debug'

if (location.search.includes('debug=1')) keep(key, '1')
else if (location.search.includes('debug=0')) forget(key)

if (kept(key) === '1') openConsole()

async function openConsole() {
  const { debugConsole } = await (await fetch('/settings.json')).json()
  if (!debugConsole) return forget(key)
  const { default: console } = await import('eruda')
  console.init()
}
