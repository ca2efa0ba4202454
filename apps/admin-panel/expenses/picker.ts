/** A choice of what is shown, beside others of its kind; what is chosen shows at once. */
import { html } from 'lit-html'
import { live } from 'lit-html/directives/live.js'

interface Picker<Value extends string> {
  label: string
  value: Value
  /** In the order in which they are offered. */
  options: (readonly [Value, string])[]
  pick: (value: Value) => unknown
  closed?: boolean
}

export const picker = <Value extends string>({
  label,
  value,
  options,
  pick,
  closed = false,
}: Picker<Value>) => html`
  <label class="grid min-w-0 gap-1.5 text-sm font-medium">
    ${label}
    <select
      class="select w-full text-base font-normal"
      aria-label=${label}
      ?disabled=${closed}
      @change=${({ target }: Event) => pick((target as HTMLSelectElement).value as Value)}
    >
      ${options.map(([key, words]) => html`<option value=${key} .selected=${live(key === value)}>${words}</option>`)}
    </select>
  </label>`

export const quarters = [
  ['1', 'Q1 (Ene–Mar)'],
  ['2', 'Q2 (Abr–Jun)'],
  ['3', 'Q3 (Jul–Sep)'],
  ['4', 'Q4 (Oct–Dic)'],
] as const

/** This year and those before it, the newest first. */
export const lastYears = (thisYear: number, count: number) =>
  Array.from({ length: count }, (_, ago) => [`${thisYear - ago}`, `${thisYear - ago}`] as const)
