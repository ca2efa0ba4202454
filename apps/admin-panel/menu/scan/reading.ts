/** A menu's photo on its way to dishes: made small, read by the AI model, ticked and stored. */
import { backendClient } from '../../../shared/backend/index.ts'
import { redraw } from '../../../shared/draw.ts'
import { idempotencyKey } from '../../../shared/idempotency-key.ts'
import { closeDialogs, once } from '../../../shared/kit/index.ts'
import { drawnSmall, inBase64 } from '../../../shared/kit/picture.ts'
import { showToast } from '../../../shared/toast.ts'
import { _loadMenuData, categories } from '../../catalogue.ts'
import { _autoTranslateCarta } from '../../languages/translate.ts'
import { page } from '../../state.ts'
import { type FoundDish, importDishes } from './import.ts'

const nothingYet = {
  /** The photo, small enough to be sent. */
  picture: null as Blob | null,
  /** Its address on this page. */
  shown: '',
  dishes: [] as FoundDish[],
  /** Dishes that are not wanted. */
  unticked: new Set<string>(),
  category: '',
  status: '',
  button: 'Analizar con IA',
}
/**
 * `scan` is replaced as a whole, never changed in place. Importing modules see the new object
 * through the live binding, but whatever was taken out of it before an await is a snapshot, which
 * the functions below use to notice that things have moved on.
 */
export let scan = nothingYet

export const set = (changes: Partial<typeof scan>) => {
  scan = { ...scan, ...changes }
  redraw()
}

/**
 * Each start gets a Set of its own, so the one in nothingYet is not handed on.
 */
export const beginAnew = () => set({ ...nothingYet, unticked: new Set() })

// ---------------------------------------------------------------- the photo

export async function choose(file?: Blob) {
  if (!file) return
  // Without a picture the reading button is disabled, and a reading still under way finds that its
  // picture is no longer the current one and drops its answer.
  set({ picture: null, status: '' })
  const picture = await drawnSmall(file, 1400, 'image/jpeg', 0.6)
  // The old address is given up only now, so the former photo stays visible while the new one is
  // made smaller. An object URL keeps its blob in memory until it is revoked.
  URL.revokeObjectURL(scan.shown)
  if (picture) return set({ picture, shown: URL.createObjectURL(picture) })
  const isPdf = file.type === 'application/pdf'
  set({
    shown: '',
    status: isPdf
      ? '❌ Un PDF no se puede leer, solo imágenes. Haz una foto o una captura de cada página.'
      : '❌ No se ha podido abrir la imagen. Prueba con otra, en JPG o PNG.',
  })
}

/** The one that the stand-in knows. */
const sample = '/demo/carta.svg'
export const chooseSample = async () => choose(await (await fetch(sample)).blob())

// ---------------------------------------------------------------- reading and importing

export function _runScanIA() {
  const { picture } = scan
  // The button is disabled without a picture, but this function is also published and can be
  // called without it.
  if (!picture) return
  return once('scan', async () => {
    // The former dishes go at once, so they cannot be imported while the photo is being read
    // again.
    set({ status: 'Enviando imagen a la IA...', dishes: [] })
    const { data, error } = await backendClient.functions.invoke('process-menu', {
      image: await inBase64(picture),
      localId: page.adminLocalId,
    })
    // another photo, or the dialog was closed
    if (scan.picture !== picture) return
    // The picture is kept after an error, so "Reintentar" sends the same one.
    if (error)
      return set({
        status: error.code === 'ai_no_key' ? `❌ ${error.message}` : `❌ Error: ${error.message}`,
        button: 'Reintentar',
      })
    // Each dish gets its id here and not at the import: if the answer to an import is lost, the
    // next attempt sends the same ids, and importDishes counts those rows as stored instead of
    // leaving them out as known names.
    const dishes = data.platos.map(dish => ({ ...dish, id: idempotencyKey() }))
    if (!dishes.length)
      return set({
        status: 'No se detectaron platos. Intenta con una imagen mas clara.',
        button: 'Analizar con IA',
      })
    set({
      dishes,
      unticked: new Set(),
      button: 'Analizar de nuevo',
      status: `✅ Se detectaron ${dishes.length} platos. Revisalos antes de importar.`,
    })
  })
}

export const wantedDishes = () => scan.dishes.filter(({ id }) => !scan.unticked.has(id))

export const _importScanPlatos = () =>
  once('scan-import', async () => {
    // Kept to tell after the import whether the dialog still shows this reading; if not, it is
    // left open.
    const { dishes } = scan
    const wanted = wantedDishes()
    if (!wanted.length) return void showToast('No hay platos seleccionados.', 'warning')
    // A chosen category that is no longer among the rows counts as none, and the dishes then go by
    // their headings.
    const category = categories.rows?.find(({ id }) => id === scan.category)
    const { error, stored = 0, skipped } = await importDishes(wanted, category?.id ?? null)
    if (error) return void showToast(`Error importando: ${error.message}`, 'error', 6000)
    // Five wanted dishes whose names the menu has already give stored 0 and skipped 5: the dialog
    // stays open for another choice.
    if (!stored)
      return void showToast(`Todos los platos ya existen en la carta (${skipped} omitidos).`, 'warning', 6000)
    if (scan.dishes === dishes) closeDialogs()
    const plural = stored === 1 ? '' : 's'
    // Without a category the message speaks of several only if at least one wanted dish has a
    // heading.
    const place =
      category || !wanted.some(({ seccion }) => seccion)
        ? `"${category?.nombre ?? 'Sin categoria'}"`
        : 'sus categorías'
    const others = skipped ? ` (${skipped} ya existían y se omitieron)` : ''
    const unpriced = wanted.some(({ precio }) => precio === null)
      ? ' Los que no tienen precio quedan inactivos: pónselo y actívalos.'
      : ''
    showToast(
      `✅ ${stored} plato${plural} importado${plural} en ${place}.${others}${unpriced}`,
      'success',
      6000,
    )
    await _loadMenuData()
    _autoTranslateCarta()
  })
