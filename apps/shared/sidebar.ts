/** Stands beside the pages of the office on a wide screen: whose it is, and the menu. */
import { html } from 'lit-html'
import logo from './logo.svg'
import { moreFollows } from './more-follows.ts'

export const sidebar = (menu: unknown) => html`
  <aside class="sticky top-0 h-dvh overflow-y-auto border-r border-base-300 bg-base-100 px-3 py-2 text-sm max-lg:hidden">
    <p class="flex items-center gap-2 px-2 py-2 font-display text-lg font-bold">
      <img class="size-8 rounded-lg object-contain" src=${logo} alt="" data-brand-logo />
      <span class="min-w-0 truncate" data-brand-name>Zantivo</span>
    </p>
    ${menu} ${moreFollows('-bottom-2 -mx-3')}
  </aside>`
