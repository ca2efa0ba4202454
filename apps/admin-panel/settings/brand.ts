/** The restaurant's logo and colour, in which its staff's pages are dressed. */
import { html } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { refreshBrand } from '../../shared/brand.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { askAbout, photo } from '../../shared/kit/index.ts'
import { chosenFile, drawnSmall, storeFile } from '../../shared/kit/picture.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { paint } from '../../shared/paint.ts'
import { session } from '../../shared/session.ts'
import { showToast } from '../../shared/toast.ts'
import { changeRestaurant, restaurant } from '../restaurant.ts'
import { page } from '../state.ts'

const brand = {
  /** Chosen, but not stored yet. */
  colour: '',
  logo: null as { file: Blob; shown: string } | null,
  /** Ends when the chosen picture is small enough: a photo takes its time on a phone. */
  shrinking: Promise.resolve() as Promise<unknown>,
}

/** This tab's session says how the restaurant looks, and its page shows it. */
export function wearStored() {
  const { row } = restaurant
  const now = session()
  if (!row || now?.local_id !== row.id) return
  const { nombre, logo_url, color_primario } = row
  sessionStorage.setItem(
    'zv_session',
    JSON.stringify({ ...now, restaurant: nombre, logo_url, color_primario }),
  )
  return refreshBrand()
}

// ---------------------------------------------------------------- colour

const usualColour = '#3b82f6'

function saveBrandColor(colour: string) {
  brand.colour = colour
  if (restaurant.row?.logo_url) paint(colour)
  redraw()
  return storeColour()
}
publish({ saveBrandColor })

/** When it is refused, the page goes back to the stored one. */
const storeColour = oneAtATime(async () => {
  const { colour } = brand
  if (!colour) return
  await changeRestaurant(() => ({ color_primario: colour }))
  if (brand.colour !== colour) return
  brand.colour = ''
  redraw()
  await wearStored()
})

function colourField() {
  const colour = brand.colour || restaurant.row?.color_primario || usualColour
  return html`<label class="grid gap-1.5">
    <span class="text-sm font-medium">Color de Marca</span>
    <span class="flex items-center gap-3">
      <input
        class="input w-24 cursor-pointer p-1"
        type="color"
        .value=${live(colour)}
        @input=${({ target }: Event) => {
          brand.colour = (target as HTMLInputElement).value
          redraw()
        }}
        @change=${({ target }: Event) => saveBrandColor((target as HTMLInputElement).value)}
      />
      <span class="tabular-nums">${colour}</span>
    </span>
    ${
      restaurant.row?.logo_url
        ? ''
        : html`<span class="text-sm opacity-75">Se verá en las pantallas del equipo cuando haya un logotipo.</span>`
    }
  </label>`
}

// ---------------------------------------------------------------- logo

const mostBytes = 5 * 1024 * 1024

async function chooseLogo(event: Event) {
  const file = chosenFile(event)
  if (!file) return
  if (file.size > mostBytes) return showToast('La imagen es demasiado grande. Máximo 5MB.', 'error', 6000)
  const small = await drawnForLogo(file)
  if (!small)
    return showToast('No se ha podido abrir la imagen. Prueba con otra, en SVG o PNG.', 'error', 6000)
  brand.logo = { file: small, shown: URL.createObjectURL(small) }
  askAbout(brand, hasNewLogo, () => {
    brand.logo = null
  })
  redraw()
}

/** A drawing stays one: it is sharp in every size, and files are served so that no script in it runs. */
async function drawnForLogo(file: File) {
  if (file.type === 'image/svg+xml') return file
  return drawnSmall(file, 512, file.type === 'image/jpeg' ? 'image/jpeg' : 'image/png')
}

const endings: Record<string, string> = { 'image/svg+xml': 'svg', 'image/jpeg': 'jpg', 'image/png': 'png' }

export const hasNewLogo = () => brand.logo !== null

/**
 * Stores the chosen logo with `store`, which is given the column to write; without one, or when the file is refused, there
 * is none. What is not stored stays chosen.
 */
export async function withLogo(store: (column: { logo_url?: string }) => Promise<boolean>) {
  await brand.shrinking
  const { logo } = brand
  if (!logo) return store({})
  const path = `logos/logo_${page.adminLocalId}_${Date.now()}.${endings[logo.file.type]}`
  const { data: logo_url, error } = await storeFile(logo.file, 'regalos', path)
  if (error)
    showToast(
      `Aviso: No se pudo subir el logo, revisa permisos de Storage (${error.message})`,
      'warning',
      8000,
    )
  const isStored = await store(logo_url ? { logo_url } : {})
  if (isStored && logo_url && brand.logo === logo) brand.logo = null
  return isStored
}

const logoField = () => html`
  <div class="grid gap-1.5">
    <span class="text-sm font-medium">Logotipo Principal</span>
    <label
      class="relative grid size-32 cursor-pointer place-items-center overflow-hidden rounded-box border border-base-300
        bg-base-200 has-focus-visible:outline-2 has-focus-visible:outline-offset-2 [&_img]:object-contain"
    >
      <input class="sr-only" type="file" accept="image/*" aria-label="Elegir el logotipo" @change=${(
        event: Event,
      ) => {
        brand.shrinking = chooseLogo(event)
      }} />
      <span class="grid justify-items-center text-sm font-medium opacity-75">${icon('add_photo_alternate')} LOGO</span>
      ${shownLogo() ? photo(shownLogo()) : ''}
    </label>
    <span class="text-sm opacity-75">SVG o PNG (512x512px)</span>
  </div>`

const shownLogo = () => brand.logo?.shown ?? restaurant.row?.logo_url ?? ''

export const brandCard = () => html`
  <section class="card gap-4 bg-base-100 p-5">
    <h2 class="text-lg font-semibold">Marca</h2>
    ${logoField()} ${colourField()}
  </section>`
