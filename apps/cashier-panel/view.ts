/** The whole page: the bars at its sides, the view between them, and the panel of the open table. */
import { html } from 'lit-html'
import logo from '../shared/logo.svg'
import { floorScreen } from './floor/floor.ts'
import { tablePanel } from './table/panel.ts'

export const view = () => html`<div class="flex h-dvh flex-col">
  <header class="flex items-center gap-3 bg-base-100 px-4 py-2">
    <img class="size-9 rounded-xl object-contain" src=${logo} alt="" data-brand-logo />
    <p class="min-w-0 flex-1 truncate font-display font-bold" data-brand-name>Zantivo</p>
    <div id="zv-topbar-slot"></div>
  </header>
  <div class="flex min-h-0 flex-1">${floorScreen()} ${tablePanel()}</div>
</div>`
