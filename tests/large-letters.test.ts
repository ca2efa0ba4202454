/** Whoever reads with larger letters, as a phone or a browser sets them, sees all that others see. */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { restaurantId } from '../backend/demo/restaurant.ts'
import { browser, service, startSite } from './support/site.ts'
import { openWaiterPage } from './support/waiter.ts'

startSite({ demo: true })

const small = { width: 360, height: 640 }

/**
 * The style belongs to the document that is open now: call this after the last `goto`, since
 * another load would drop it. It reaches sizes that derive from the root's font size.
 */
async function enlarge(page: Page) {
  await page.setViewportSize(small)
  await page.addStyleTag({ content: 'html { font-size: 130% }' })
}

/** Texts on the screen that lie over one another, that the screen's edge cuts, or that are broken into letters. */
const spoilt = (page: Page, within: string) =>
  page
    .locator(within)
    .last()
    .evaluate(root => {
      const texts = document.createTreeWalker(root, NodeFilter.SHOW_TEXT)
      const seen: { words: string; box: DOMRect }[] = []
      const found: string[] = []
      while (texts.nextNode()) {
        const { textContent, parentElement } = texts.currentNode
        const words = textContent?.trim() ?? ''
        if (!words || parentElement?.closest('.sr-only, [aria-hidden="true"]')) continue
        const range = document.createRange()
        range.selectNode(texts.currentNode)
        // A text that wraps gives one box for each line; boxes of a pixel or less show nothing and
        // are dropped.
        const lines = [...range.getClientRects()].filter(({ width }) => width > 1)
        // Words that stay whole need at most one line each. Two words on three different heights
        // mean that one of them was split.
        if (new Set(lines.map(({ top }) => top)).size > words.split(/\s+/).length)
          found.push(`broken: ${words}`)
        for (const box of lines) {
          // what has been scrolled away, or lies under a bar, is no trouble
          const top = document.elementFromPoint(box.x + box.width / 2, box.y + box.height / 2)
          if (!top || !(top.contains(parentElement) || parentElement?.contains(top))) continue
          if (box.right > innerWidth + 1 || box.left < -1) found.push(`cut: ${words}`)
          for (const other of seen) {
            // Both measures turn negative when the boxes lie apart. With a box 18 pixels high, an
            // overlap of 6 downwards is still allowed and 7 is reported, provided that it is more
            // than 2 wide.
            const across = Math.min(box.right, other.box.right) - Math.max(box.left, other.box.left)
            const down = Math.min(box.bottom, other.box.bottom) - Math.max(box.top, other.box.top)
            if (across > 2 && down > box.height / 3) found.push(`${words} over ${other.words}`)
          }
          // Added after the comparison, so a box never meets itself and each pair is judged once.
          seen.push({ words, box })
        }
      }
      return found
    })

test('the handset takes an order', async () => {
  const waiter = await openWaiterPage(browser, service, restaurantId, '2222')
  await enlarge(waiter)
  await waiter.getByRole('button', { name: /178\.74/ }).click()
  const dish = waiter.getByRole('button', { name: /^Añadir Boquerones/ })
  await dish.click()
  await dish.click()
  // The measuring does not wait for anything, so the button that comes with a chosen dish is
  // awaited first.
  await waiter.getByRole('button', { name: /^Quitar Boquerones/ }).waitFor()
  expect(await spoilt(waiter, '#app')).toEqual([])

  await waiter.getByText('en carrito').click()
  const send = waiter.getByRole('button', { name: 'ENVIAR COMANDA', exact: true })
  await send.waitFor()
  expect(await spoilt(waiter, 'dialog')).toEqual([])
  // `boundingBox` may answer null by its type; `waitFor` has already seen the button, so the zeros
  // merely satisfy the types. Its lower edge must lie above 640, within reach without scrolling.
  const { y = 0, height = 0 } = (await send.boundingBox()) ?? {}
  expect(y + height).toBeLessThan(small.height)
})

test('so does the cart of an order from home', async () => {
  const page = await (await browser.newContext({ viewport: small })).newPage()
  await page.goto(`${service.url}/llevar/?local=${restaurantId}`)
  await page.getByRole('button', { name: /^Añadir Croquetas de jamón/ }).click()
  // Enlarged after the page has loaded and a dish is chosen, but before the cart opens, so the
  // dialog is laid out with the large letters from the start.
  await enlarge(page)
  await page.getByRole('button', { name: /Ver carrito/ }).click()
  await page.getByRole('dialog').getByText('Subtotal').waitFor()
  expect(await spoilt(page, 'dialog')).toEqual([])
})
