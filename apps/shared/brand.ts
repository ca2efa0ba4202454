/**
 * The restaurant's own logo, name and colour in place of the product's. Pages mark where: `data-brand-logo` on an
 * image, `data-brand-name` on an element that holds only a fixed text, `data-brand-hide` on what then goes.
 */
import { backendClient } from './backend/index.ts'
import { eachMarked } from './draw.ts'
import { publish } from './handlers.ts'
import { paint } from './paint.ts'
import { currentRestaurant, session } from './session.ts'

interface Brand {
  active: true
  name: string | null
  logo: string
  color: string | null
  localId: string
}

const key = 'zv_brand_cache'
const firstTitle = document.title
let brand: Brand | null = null

/** Shows the brand that this device remembers at once, then the one that the backend knows. */
export function wearBrand() {
  const kept = keptBrand()
  if (kept?.active && kept.localId === currentRestaurant()) wear(kept)
  for (const [mark, look] of Object.entries(looks)) eachMarked(mark, look)
  return refreshBrand()
}

export async function refreshBrand() {
  const localId = currentRestaurant()
  if (keptBrand()?.localId !== localId) takeOff()
  if (!localId) return
  const now = session()
  const found = { name: now?.restaurant, logo: now?.logo_url, color: now?.color_primario }
  const { data } = await backendClient
    .from('locales')
    .select('nombre, logo_url, color_primario')
    .eq('id', localId)
    .maybeSingle()
  if (data)
    Object.assign(found, { name: data.nombre || found.name, logo: data.logo_url, color: data.color_primario })
  if (!found.logo) return takeOff()
  const { name = null, logo, color = null } = found
  wear({ active: true, name, logo, color, localId })
  localStorage.setItem(key, JSON.stringify(brand))
}
publish({ __refreshBrand: refreshBrand })

function keptBrand(): Brand | null {
  try {
    return JSON.parse(localStorage.getItem(key) ?? 'null')
  } catch {
    return null
  }
}

function wear(next: Brand) {
  brand = next
  dress()
}

function takeOff() {
  localStorage.removeItem(key)
  brand = null
  dress()
}

/** Brings the page, as it is drawn now, into the look of the brand, or back into the product's. */
function dress() {
  document.documentElement.classList.toggle('branded', brand !== null)
  paint(brand?.color ?? null)
  document.title = brand?.name ? titleWith(brand.name) : firstTitle
  for (const [mark, look] of Object.entries(looks))
    for (const element of document.querySelectorAll<HTMLElement>(mark)) look(element)
}

const looks: Record<string, (element: HTMLElement) => void> = {
  'img[data-brand-logo]': image => swap(image as HTMLImageElement, 'src', brand?.logo),
  '[data-brand-name]': element => swap(element, 'textContent', brand?.name),
  '[data-brand-hide]': element => {
    element.hidden = brand !== null
  },
}

/** The marked elements' own logos and names, to be put back. */
const first = new WeakMap<Element, string>()

function swap<Marked extends Element>(element: Marked, what: keyof Marked, worn: string | null | undefined) {
  if (!first.has(element)) first.set(element, String(element[what]))
  const shown = (worn || first.get(element)) as Marked[keyof Marked]
  if (element[what] !== shown) element[what] = shown
}

function titleWith(name: string) {
  const rest = firstTitle.replace(/\s*zantivo\s*[-—·]?\s*/i, '').trim()
  return rest ? `${name} — ${rest}` : name
}
