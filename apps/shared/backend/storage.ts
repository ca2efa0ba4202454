/** Files in the backend's buckets: `backendClient.storage.from('productos').upload(path, file)`. */
import { type Answered, type Connection, request } from './request.ts'

/** A photo from a phone takes its time on a restaurant's line. */
const timeout = 120_000

export function openStorage(connection: Connection) {
  const addressOf = (bucket: string, path: string) =>
    `/files/${bucket}/${path.split('/').map(encodeURIComponent).join('/')}`
  return {
    from: (bucket: string) => ({
      /** Without `overwrite` a file that exists already is an error with the code "23505". */
      async upload(
        path: string,
        file: Blob,
        { overwrite = false } = {},
      ): Promise<Answered<{ path: string }>> {
        const answer = await request(connection, addressOf(bucket, path), {
          method: overwrite ? 'PUT' : 'POST',
          headers: { 'Content-Type': file.type || 'application/octet-stream' },
          body: file,
          timeout,
        })
        return answer.error ? answer : { data: { path }, error: null }
      },

      /** The address under which anybody reads the file, also from mails and other sites. */
      publicUrl: (path: string) =>
        new URL(connection.settings.backendUrl + addressOf(bucket, path), globalThis.location?.href).href,

      /** For private files, which their address alone does not open. */
      async download(path: string): Promise<Answered<Blob>> {
        const answer = await request(connection, addressOf(bucket, path), { wantsFile: true, timeout })
        return answer.error ? answer : { data: answer.data as Blob, error: null }
      },

      async remove(paths: string[]): Promise<Answered<{ removed: number }>> {
        const answer = await request(connection, `/files/${bucket}`, { method: 'DELETE', json: paths })
        return answer.error ? answer : { data: answer.data as { removed: number }, error: null }
      },
    }),
  }
}
