/**
 * Comes before all that reads what the device remembers. A built page may bring this along without asking for it, so it
 * looks for itself whether the staff work here.
 */
import { isDemoTab, keepToTab } from './tab.ts'

const isStaffPage =
  /^\/([a-z-]+-(panel|admin)|dashboard)\//.test(location.pathname) &&
  !/^\/admin-panel\/(login|reset-password)/.test(location.pathname)

if (isStaffPage && isDemoTab()) keepToTab()
try {
  void localStorage.length
} catch {
  // nobody can work where the browser allows no memory: the login page says so
  if (isStaffPage) location.replace('/admin-panel/login')
}
