/** The amounts of an order, line by line; the last one is its total. */
import { html } from 'lit-html'

export const amounts = (lines: (readonly [name: string, amount: string] | false)[]) => html`
  <dl class="grid gap-1 border-t border-base-300 py-3">
    ${lines
      .filter(line => line !== false)
      .map(
        ([name, amount]) => html`<div class="flex justify-between gap-4 last:text-lg last:font-bold">
          <dt>${name}</dt><dd class="tabular-nums">${amount}</dd>
        </div>`,
      )}
  </dl>`
