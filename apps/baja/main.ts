/** Behind "Darse de baja" in a restaurant's mails. Opening the page changes nothing: its reader says so here. */
import { html } from 'lit-html'
import type { AnswerOf, BodyOf } from '../../domain/http-functions/index.ts'
import { redraw, startDrawing } from '../shared/draw.ts'

const token = new URLSearchParams(location.search).get('c')

const page = {
  stand: 'loading' as 'loading' | 'asking' | 'working' | 'left' | 'unknown' | 'failed',
  restaurant: '',
}

/** Returns whose mails they are; null when this link is for nobody. */
async function ask(baja: boolean) {
  const answer = await fetch('/functions/leave-mails', {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ token, baja } satisfies BodyOf<'leave-mails'>),
    signal: AbortSignal.timeout(15_000),
  })
  if (!answer.ok) throw new Error(String(answer.status))
  const { restaurante }: AnswerOf<'leave-mails'> = await answer.json()
  return restaurante
}

async function step(baja: boolean) {
  page.stand = baja ? 'working' : 'loading'
  redraw()
  try {
    const restaurant = await ask(baja)
    page.restaurant = restaurant ?? ''
    page.stand = restaurant === null ? 'unknown' : baja ? 'left' : 'asking'
  } catch {
    page.stand = 'failed'
  }
  redraw()
}

const said = (sign: string, title: string, line: unknown, next: unknown = '') => html`
  <p class="text-5xl" aria-hidden="true">${sign}</p>
  <h1 class="text-2xl font-bold">${title}</h1>
  <p class="wrap-anywhere">${line}</p>
  ${next}`

const stands = {
  loading: () => html`<p class="opacity-75">Un momento…</p>`,
  asking: () => leaving('Darse de baja'),
  working: () => leaving(html`<span class="loading loading-spinner"></span> Un momento…`),
  left: () => said('✅', 'Listo', html`<b>${page.restaurant}</b> no te enviará más emails.`),
  unknown: () => said('✉️', 'No hay nada que cancelar', 'Con este enlace no se envía ningún email.'),
  failed: () =>
    said(
      '⚠️',
      'No ha funcionado',
      'Comprueba tu conexión e inténtalo de nuevo.',
      html`<button class="btn btn-lg w-full" @click=${() => step(false)}>Reintentar</button>`,
    ),
}

const leaving = (label: unknown) =>
  said(
    '✉️',
    '¿No quieres recibir más emails?',
    html`Son los que <b>${page.restaurant}</b> envía a sus clientes.`,
    html`<button class="btn btn-primary btn-lg w-full" ?disabled=${page.stand === 'working'} @click=${() => step(true)}>
      ${label}
    </button>`,
  )

startDrawing(
  () => html`<main class="mx-auto grid min-h-dvh max-w-md content-center p-4">
    <section class="card items-center gap-4 bg-base-100 p-6 text-center" aria-live="polite">${stands[page.stand]()}</section>
  </main>`,
)
await step(false)
