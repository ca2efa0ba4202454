/** The frame of a step: its title, the way back, and the one button that leads on. */
import { html, nothing } from 'lit-html'
import { page, type Step } from './state.ts'
import { goStep } from './steps.ts'

interface Frame {
  title: string
  subtitle: string
  content: unknown
  next: string
  isReady: boolean
  go: () => void
}

export const stepView = (step: Step, { title, subtitle, content, next, isReady, go }: Frame) => html`
  <form
    class="step flex w-full shrink-0 flex-col gap-4 px-4 pt-3 sm:px-6"
    ?inert=${page.currentStep !== step}
    novalidate
    @submit=${(event: Event) => {
      event.preventDefault()
      if (isReady) go()
    }}
  >
    <div>
      ${
        step > 1
          ? html`<button type="button" class="btn btn-ghost -ml-4 h-11" @click=${() => goStep((step - 1) as Step)}>← Volver</button>`
          : nothing
      }
      <h2 id="step-${step}" tabindex="-1" class="text-xl font-semibold outline-none">${title}</h2>
      <p class="text-sm opacity-75">${subtitle}</p>
    </div>
    ${content}
    <div class="sticky bottom-0 -mx-4 bg-base-100 px-4 py-3 sm:-mx-6 sm:px-6">
      <button class="btn btn-primary h-12 w-full text-base" ?disabled=${!isReady}>${next}</button>
    </div>
  </form>`

/** Why the booking could not be stored, where the guest is now. */
export const refusalOn = (step: Step) =>
  page.refusal && page.currentStep === step
    ? html`<p class="text-error" role="alert">${page.refusal}</p>`
    : nothing
