/** The sales reps, as several views of the console need them. */
import { backendClient } from '../shared/backend/index.ts'
import { newList } from '../shared/kit/index.ts'

export const reps = newList({
  read: () => backendClient.rpc('superadmin_get_comerciales'),
  perPage: 12,
  words: ({ nombre, email }) => [nombre, email],
})

export type Rep = NonNullable<typeof reps.rows>[number]

/** `fecha_baja` counts too, whatever `activo` says. */
export const isOnLeave = ({ activo, fecha_baja }: Rep) => !activo || Boolean(fecha_baja)
