/** Chooses one of a few that stand side by side. */
import { html } from 'lit-html'

/**
 * Keeps no state: the caller passes `chosen` and draws again after `choose`. Tabs follow the key
 * order of `options`. A tap on the tab already chosen calls `choose` too.
 */
export const tabButtons = <Key extends string>(
  label: string,
  options: Record<Key, string>,
  chosen: Key,
  choose: (key: Key) => unknown,
) => html`<div class="tabs tabs-box max-w-full flex-nowrap overflow-x-auto bg-base-300/60" role="group" aria-label=${label}>
  ${(Object.keys(options) as Key[]).map(
    key => html`<button
      class="tab shrink-0 text-base-content ${key === chosen ? 'tab-active font-semibold' : ''}"
      aria-pressed=${key === chosen}
      @click=${() => choose(key)}
    >${options[key]}</button>`,
  )}
</div>`
