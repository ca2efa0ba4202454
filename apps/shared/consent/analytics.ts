/** The tag of the analytics provider. It is loaded once a visitor has allowed it, and keeps no more than was allowed. */
import { type Consent, storedConsent } from './answer.ts'

declare global {
  var dataLayer: unknown[] | undefined
  var gtag: (...command: unknown[]) => void
}

export function startAnalytics(id: string, loader: string) {
  globalThis.dataLayer ??= []
  // the tag tells its commands by their being `arguments`
  globalThis.gtag = function () {
    // biome-ignore lint/complexity/noArguments: see above
    globalThis.dataLayer?.push(arguments)
  }
  gtag('consent', 'default', { ...storage(false, false), wait_for_update: 500 })
  gtag('js', new Date())
  gtag('config', id, { anonymize_ip: true })

  let isLoaded = false
  const apply = ({ analytics, marketing }: Consent) => {
    gtag('consent', 'update', storage(analytics, marketing))
    if (isLoaded || !(analytics || marketing)) return
    isLoaded = true
    const src = `${loader}?id=${encodeURIComponent(id)}`
    document.head.append(Object.assign(document.createElement('script'), { src, async: true }))
  }
  const stored = storedConsent()
  if (stored) apply(stored)
  document.addEventListener('zv:consent', event => apply((event as CustomEvent<Consent>).detail))
}

function storage(analytics: boolean, marketing: boolean) {
  const [statistics, advertising] = [analytics, marketing].map(isAllowed =>
    isAllowed ? 'granted' : 'denied',
  )
  return {
    ad_storage: advertising,
    ad_user_data: advertising,
    ad_personalization: advertising,
    analytics_storage: statistics,
  }
}
