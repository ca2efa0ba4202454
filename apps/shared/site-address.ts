/** The site's address for links that are opened on other devices, to which "localhost" is themselves. */
import { backendClient } from './backend/index.ts'

export function siteAddress() {
  const { siteUrl, networkUrl } = backendClient.settings
  const known = [siteUrl, location.origin, networkUrl]
  return known.find(address => address && !isThisDevice(address)) ?? location.origin
}

const isThisDevice = (address: string) => ['localhost', '127.0.0.1'].includes(new URL(address).hostname)
