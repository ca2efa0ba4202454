/** Photos in a support chat go with their message, so they are made small enough for it. */
import { drawnSmall, inBase64 } from '../kit/picture.ts'

const mostBytes = 140_000

/** A JPEG in Base64; null for what is no picture, or one that this device cannot open. */
export async function smallPhoto(file: File): Promise<string | null> {
  for (const size of [1280, 1024, 768, 512]) {
    const small = await drawnSmall(file, size, 'image/jpeg', 0.75)
    if (!small) return null
    if (small.size <= mostBytes) return inBase64(small)
  }
  return null
}
