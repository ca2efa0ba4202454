/** Makes of a photo or a PDF the picture in which its document is read. */
import { drawnSmall } from '../kit/picture.ts'

/** The largest document that the backend keeps. */
export const largestFile = 8 * 1024 * 1024
/** The largest file that a model is asked to read as it is. */
const largestUndrawn = 5 * 1024 * 1024

export const isPdf = ({ type, name }: File) => type === 'application/pdf' || /\.pdf$/i.test(name)
export const isImage = ({ type, name }: File) =>
  type.startsWith('image/') || /\.(jpe?g|png|hei[cf]|webp|gif|tiff?)$/i.test(name)

/** Some systems do not know the type of a file; its name tells it. */
export function mediaTypeOf(file: File) {
  if (isPdf(file)) return 'application/pdf'
  if (file.type) return file.type
  const [, ending = ''] = file.name.toLowerCase().match(/\.(\w+)$/) ?? []
  return `image/${{ jpg: 'jpeg', tif: 'tiff' }[ending] ?? ending}`
}

/** The file that the backend keeps: the document as it was chosen; of rare and of huge pictures the one that was read. */
export const keptOf = (file: File, read: Blob) =>
  isPdf(file) || (isKnown(file) && file.size <= largestFile)
    ? file
    : new File([read], `${file.name}.jpg`, { type: read.type })
const isKnown = (file: File) => /^image\/(jpeg|png|webp|gif|hei[cf]|tiff)$/.test(mediaTypeOf(file))

/** Each page of a PDF, where the document is read to its end. */
export const picturesOf = async (file: File) =>
  isPdf(file) ? (await import('./pdf.ts')).pdfToImages(file) : [await pictureOf(file)]

/** Fails with what the person is told. */
export async function pictureOf(file: File): Promise<Blob> {
  if (isPdf(file)) return (await import('./pdf.ts')).pdfFirstPageToImage(file)
  // the small print stays readable
  const drawn = await drawnSmall(file, 2400)
  if (drawn) return drawn
  // what this browser cannot draw, the model may still read
  if (file.size > largestUndrawn) throw new Error('La imagen es demasiado grande. Máximo 5MB.')
  return new Blob([file], { type: mediaTypeOf(file) })
}
