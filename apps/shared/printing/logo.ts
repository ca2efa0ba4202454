/** The restaurant's logo as receipt printers take it: black dots and white ones. */
import type { Raster } from '../../../domain/tickets/document.ts'

/** Dots across; a smaller picture is not enlarged. */
const widest = 200

/**
 * One place, for the latest address. It holds the promise and not the result, so tickets written
 * at the same time share one reading. A failure is kept as null until another address is asked
 * for.
 */
let prepared: { from: string; raster: Promise<Raster | null> } | undefined

/** None when the picture cannot be read: tickets then go without it. */
export function prepareLogoRaster(address: string) {
  if (!address) return Promise.resolve(null)
  if (prepared?.from !== address)
    prepared = {
      from: address,
      raster: draw(address).catch(error => {
        console.warn('[PRINT] El logo no se puede leer:', error)
        return null
      }),
    }
  return prepared.raster
}

async function draw(address: string): Promise<Raster> {
  // `crossOrigin` has to be set before `src` starts the loading: without it, a picture from
  // another site would make `getImageData` throw.
  const picture = Object.assign(new Image(), { crossOrigin: 'anonymous', src: address })
  await picture.decode()
  const scale = Math.min(1, widest / picture.width)
  const size = { width: Math.floor(picture.width * scale), height: Math.floor(picture.height * scale) }
  // Rows are filled up to whole bytes: 150 dots become 152, with the picture in the middle.
  const width = Math.ceil(size.width / 8) * 8
  const canvas = Object.assign(document.createElement('canvas'), { width, height: size.height })
  const context = canvas.getContext('2d') as CanvasRenderingContext2D
  // Transparent dots would otherwise read as 0, 0, 0 and print black.
  context.fillStyle = 'white'
  context.fillRect(0, 0, width, size.height)
  context.drawImage(picture, Math.floor((width - size.width) / 2), 0, size.width, size.height)
  const { data } = context.getImageData(0, 0, width, size.height)
  const bytes = new Uint8Array((width * size.height) / 8)
  for (let dot = 0; dot < width * size.height; dot++) {
    const [red, green, blue] = data.subarray(dot * 4)
    // Dark dots set their bit, the leftmost dot in the highest one: dot 10 sets 0x20 in byte 1.
    if (0.299 * red + 0.587 * green + 0.114 * blue < 128) bytes[dot >> 3] |= 0x80 >> (dot & 7)
  }
  return { data: btoa(String.fromCharCode(...bytes)), width, height: size.height }
}
