/** How long a page works for a frame: its scripts, and the style and layout that follow from them. */
import type { Locator, Page } from 'playwright-core'

/** From the next load on. */
export const countFrames = (page: Page) =>
  page.addInitScript(() => {
    const frames = new Map<number, number>()
    const ask = window.requestAnimationFrame.bind(window)
    window.requestAnimationFrame = work =>
      ask(frame => {
        const from = performance.now()
        work(frame)
        // asking for a measure does now what would follow anyway
        void document.body.offsetHeight
        frames.set(frame, (frames.get(frame) ?? 0) + performance.now() - from)
      })
    Object.assign(window, { frames })
  })

/** The milliseconds of each frame that is drawn meanwhile. */
export async function framesOf(page: Page, act: () => Promise<unknown>): Promise<number[]> {
  await page.evaluate('frames.clear()')
  await act()
  await page.waitForTimeout(500)
  return page.evaluate('[...frames.values()]')
}

const searches = ['croquetas', 'vino', 'de la casa', 'a']

/** Those of the letters that somebody types into a search, and takes away again. */
export async function framesOfSearch(page: Page, search: Locator) {
  await search.click()
  return framesOf(page, async () => {
    for (const words of searches) {
      await search.pressSequentially(words, { delay: 150 })
      for (const _letter of words) {
        await search.press('Backspace')
        await page.waitForTimeout(150)
      }
    }
  })
}

export async function slowDown(page: Page, rate: number) {
  const developer = await page.context().newCDPSession(page)
  await developer.send('Emulation.setCPUThrottlingRate', { rate })
}

/** The milliseconds from an act until something is there. */
export async function until(there: Locator, act: () => Promise<unknown>) {
  const from = performance.now()
  await act()
  await there.waitFor()
  return performance.now() - from
}
