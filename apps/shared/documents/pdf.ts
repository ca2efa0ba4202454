/** Draws the pages of a PDF. It brings a large library along, so it is loaded when the first one is chosen. */
// this build also runs on tablets of some years ago
import { GlobalWorkerOptions, getDocument, type PDFPageProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'
import worker from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url'
import jbig2 from 'pdfjs-dist/wasm/jbig2.wasm?url'
import openjpeg from 'pdfjs-dist/wasm/openjpeg.wasm?url'
import qcms from 'pdfjs-dist/wasm/qcms_bg.wasm?url'

GlobalWorkerOptions.workerSrc = worker

/** Scanners pack their pages in ways that the library unpacks with these. */
const unpackers: Record<string, string> = {
  'jbig2.wasm': jbig2,
  'openjpeg.wasm': openjpeg,
  'qcms_bg.wasm': qcms,
}

class BinaryDataFactory {
  async fetch({ filename }: { filename: string }) {
    const answer = await fetch(unpackers[filename])
    return new Uint8Array(await answer.arrayBuffer())
  }
}

/** The page of a scan can be as large as a poster, and phones draw no picture of more than 16 million pixels. */
const mostPixels = 6_000_000

export const pdfFirstPageToImage = async (file: File) => (await drawPages(file, 1))[0]

const mostPages = 20

/** Fails with what the person is told. */
export async function pdfToImages(file: File) {
  const pictures = await drawPages(file)
  if (!pictures.length) throw new Error(`El PDF tiene más de ${mostPages} páginas. Divídelo en varios.`)
  return pictures
}

/** Draws all pages, or the first ones. None when they are too many. */
async function drawPages(file: File, wanted?: number) {
  const reading = getDocument({ data: await file.arrayBuffer(), useWorkerFetch: false, BinaryDataFactory })
  try {
    const pdf = await reading.promise
    const pages = wanted ?? pdf.numPages
    const pictures: Blob[] = []
    if (pages > mostPages) return pictures
    for (let number = 1; number <= pages; number++) pictures.push(await drawPage(await pdf.getPage(number)))
    return pictures
  } catch (error) {
    console.error('El PDF no se ha podido abrir:', error)
    throw new Error(
      (error as Error | undefined)?.name === 'PasswordException'
        ? 'El PDF está protegido con una contraseña.'
        : 'No se ha podido abrir el PDF.',
    )
  } finally {
    reading.destroy()
  }
}

async function drawPage(page: PDFPageProxy) {
  const { width, height } = page.getViewport({ scale: 1 })
  const viewport = page.getViewport({ scale: Math.min(2, Math.sqrt(mostPixels / (width * height))) })
  const canvas = Object.assign(document.createElement('canvas'), {
    width: Math.ceil(viewport.width),
    height: Math.ceil(viewport.height),
  })
  await page.render({ canvas, viewport }).promise
  return new Promise<Blob>((resolve, reject) =>
    canvas.toBlob(picture => (picture ? resolve(picture) : reject()), 'image/jpeg', 0.85),
  )
}
