/** The version of a page, which the build writes into its reference to its main script; there is none while developing. */

const versionIn = (page: string) => page.match(/main\.js\?v=([^"'&\s>]+)/)?.[1]

export const loadedVersion = [...document.scripts].map(script => versionIn(script.src)).find(Boolean)

/** What the service gives out by now, where that is another version. */
export async function newerVersion() {
  const served = versionIn(await fetchPage())
  return served === loadedVersion ? undefined : served
}

async function fetchPage() {
  try {
    const answer = await fetch(`${location.pathname}?_cb=${Date.now()}`, {
      cache: 'no-store',
      signal: AbortSignal.timeout(5000),
    })
    return answer.ok ? await answer.text() : ''
  } catch (error) {
    console.warn('[UpdateDetector] Fetch error:', error)
    return ''
  }
}
