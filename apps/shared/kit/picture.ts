/**
 * A picture in a form: taken with the camera or chosen on the device, drawn small here, and stored among the backend's
 * files once the form is saved. The form's value is its address.
 */
import { html, nothing } from 'lit-html'
import { backendClient } from '../backend/index.ts'
import { icon } from '../icon.ts'
import { idempotencyKey } from '../idempotency-key.ts'
import { isBusy, once } from './busy.ts'
import { type Field, type Holding, note, tie } from './fields.ts'
import { change, type Form } from './form.ts'
import { photo } from './photo.ts'

interface Picture extends Pick<Field<string>, 'label' | 'hint' | 'check'> {
  /** Where it is kept: a bucket, and a folder into which this person may put files. */
  bucket: string
  folder: string
  /** Pixels along its longer side. */
  size?: number
  /** Stands there while there is no picture. */
  sign?: string
}

export function picture<Values>(form: Form<Values>, name: Holding<Values, string>, field: Picture) {
  const { id, wrong } = tie(form, name, field)
  const address = form.values[name] as string
  const take = async (event: Event) => {
    const file = chosenFile(event)
    if (file) await once(id, () => choose(form, name, file, field))
  }
  const way = (words: string, sign: string, capture?: 'environment') => html`<label
    class="btn relative has-focus-visible:outline-2 has-focus-visible:outline-offset-2"
  >
    <input class="sr-only" type="file" accept="image/*" capture=${capture ?? nothing} @change=${take} />
    ${icon(sign)} ${words}
  </label>`
  return html`<div class="flex flex-wrap items-center gap-4" role="group" aria-label=${field.label}>
    <span class="relative grid size-20 place-items-center overflow-hidden rounded-full bg-base-200">
      ${isBusy(id) ? html`<span class="loading loading-spinner"></span>` : icon(field.sign ?? 'image', 'text-4xl opacity-60')}
      ${address && !isBusy(id) ? photo(address) : nothing}
    </span>
    ${way('Camara', 'photo_camera', 'environment')} ${way('Carrete', 'photo_library')}
    ${note(id, wrong, field.hint)}
  </div>`
}

/** What an input for one file has been given. It is empty again, so that the same file can be chosen once more. */
export function chosenFile({ target }: Event): File | undefined {
  const input = target as HTMLInputElement
  const [file] = input.files ?? []
  input.value = ''
  return file
}

const unreadable = 'No se ha podido abrir la imagen. Prueba con otra, en JPG o PNG.'

async function choose<Values>(
  form: Form<Values>,
  name: Holding<Values, string>,
  file: File,
  { size = 640, bucket, folder }: Picture,
) {
  const put = (address: string) => change(form, name, address as Values[typeof name])
  const drawing = drawnSmall(file, size)
  form.uploads.set(name, async () => {
    const small = await drawing
    if (!small) return unreadable
    const { data, error } = await storeFile(small, bucket, `${folder}/${idempotencyKey()}.jpg`)
    if (data) put(data)
    return error?.message
  })
  const small = await drawing
  if (small) return put(URL.createObjectURL(small))
  form.uploads.delete(name)
  form.wrong[name] = unreadable
}

/** A photo from a phone has many megabytes; what is kept has some fifty kilobytes. It stands upright, as it was taken. */
export async function drawnSmall(
  file: Blob,
  size: number,
  type: 'image/jpeg' | 'image/png' = 'image/jpeg',
  quality = 0.85,
): Promise<Blob | null> {
  const image = new Image()
  image.src = URL.createObjectURL(file)
  try {
    await image.decode()
    const scale = Math.min(1, size / Math.max(image.naturalWidth, image.naturalHeight))
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(image.naturalWidth * scale)
    canvas.height = Math.round(image.naturalHeight * scale)
    const paper = canvas.getContext('2d') as CanvasRenderingContext2D
    if (type === 'image/jpeg') {
      // what is clear in the picture would turn black
      paper.fillStyle = 'white'
      paper.fillRect(0, 0, canvas.width, canvas.height)
    }
    paper.imageSmoothingQuality = 'high'
    paper.drawImage(image, 0, 0, canvas.width, canvas.height)
    return await new Promise(resolve => canvas.toBlob(resolve, type, quality))
  } catch {
    return null
  } finally {
    URL.revokeObjectURL(image.src)
  }
}

/** A file as text, for functions that take it among other things. */
export const inBase64 = (file: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result).split(',')[1])
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })

/** Answers the address under which the file is shown. It still holds when the site moves to another name. */
export async function storeFile(file: Blob, bucket: string, path: string) {
  const files = backendClient.storage.from(bucket)
  const { data, error } = await files.upload(path, file)
  if (error) return { data: null, error }
  const address = new URL(files.publicUrl(data.path))
  return { data: address.origin === location.origin ? address.pathname : address.href, error: null }
}
