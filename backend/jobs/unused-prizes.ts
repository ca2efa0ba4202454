/** Takes the prizes back that members of the club have not used in time. */
import type { DatabaseJob } from './run.ts'

export const unusedPrizes: DatabaseJob = {
  name: 'premios caducados',
  every: 600_000,
  due: `(select id from public.recompensas_clientes where estado = 'Pendiente' and fecha_expiracion <= now()
    order by fecha_expiracion limit 50)`,
  task: 'private.end_prize',
}
