/**
 * Comes before all that reads what the device remembers. A built page may bring this along without asking for it, so it
 * looks for itself whether the staff work here.
 */
import { canKeep } from '../phone-memory.ts'
import { isDemoTab, keepToTab } from './tab.ts'

const isStaffPage =
  /^\/([a-z-]+-(panel|admin)|dashboard)\//.test(location.pathname) &&
  !/^\/admin-panel\/(login|reset-password)/.test(location.pathname)

if (isStaffPage && isDemoTab()) keepToTab()
// the login page says what is the matter
if (isStaffPage && !canKeep()) location.replace('/admin-panel/login')
