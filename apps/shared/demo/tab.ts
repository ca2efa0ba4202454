/**
 * The browser tab in which a visitor tries a demo. What its pages would keep on the device they keep in the tab, so that a
 * restaurant's device still has its own PIN pad, till and printer when the tab is closed.
 */
const mark = 'zv_demo_mode'

export const isDemoTab = () => {
  try {
    return sessionStorage.getItem(mark) === 'true'
  } catch {
    return false
  }
}

export const markDemoTab = () => sessionStorage.setItem(mark, 'true')

/** From here on this page has the tab's memory in the place of the device's. */
export const keepToTab = () =>
  Object.defineProperty(globalThis, 'localStorage', { configurable: true, value: sessionStorage })

/** Another sign-in begins in this tab. It keeps its name, and what it needs to come back from Google. */
export function endDemo() {
  if (!isDemoTab()) return
  const kept = ['zv_tab_id', 'zv_google_proof'].map(key => [key, sessionStorage.getItem(key)] as const)
  sessionStorage.clear()
  for (const [key, value] of kept) if (value) sessionStorage.setItem(key, value)
}
