/** The one card on which everything stands that guests see of their booking. */
import { html } from 'lit-html'

export const card = (content: unknown) => html`
  <div class="mx-auto flex min-h-dvh max-w-lg flex-col sm:p-4 sm:pt-10">
    <main class="flex grow flex-col overflow-x-clip bg-base-100 sm:grow-0 sm:rounded-box sm:shadow-md">
      ${content}
      <footer class="mt-auto p-3 text-center text-xs opacity-75">Powered by Zantivo</footer>
    </main>
  </div>`

/** A line of a list: what it is, and how it is. */
export const detail = (label: string, value: unknown) => html`
  <div class="flex justify-between gap-4 border-b border-base-300 py-2.5 last:border-0">
    <dt class="shrink-0 opacity-75">${label}</dt>
    <dd class="min-w-0 text-right font-medium wrap-anywhere whitespace-pre-line">${value}</dd>
  </div>`

export const phoneLink = (phone: string) =>
  html`<a class="font-medium whitespace-nowrap underline" href="tel:${phone.replace(/[^\d+]/g, '')}">${phone}</a>`
