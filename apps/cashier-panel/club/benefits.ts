/** Spends what the member at the open table has in the club: the bill and the balance change together in the database. */
import type { Functions } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { untilAnswered } from '../../shared/dining-room/until-answered.ts'
import { idempotencyKey } from '../../shared/idempotency-key.ts'
import { once } from '../../shared/kit/index.ts'
import { patiently } from '../../shared/toast.ts'
import { mostrarNotificacion } from '../notice.ts'
import { readBillAgain, visit } from '../table/bill.ts'
import { _loadMesaClubClient, memberHere } from './member.ts'

type Wanted = Pick<
  Functions['rpc_canjear_club']['args'],
  'p_tipo' | 'p_importe' | 'p_producto_id' | 'p_tarjeta_id'
>

/** Gives the benefit and tells it in the words of `done`; false when refused. */
export const spend = (wanted: Wanted, done: string) =>
  once('club benefit', async () => {
    const member = memberHere()
    const bill = visit?.bill
    if (!member || !bill) return false
    const call = {
      ...wanted,
      p_mesa_id: bill.mesa_id,
      p_sesion_id: bill.sesion_id,
      p_cliente_id: member.id,
      p_clave: idempotencyKey(),
    }
    const { error } = await patiently(untilAnswered(() => backendClient.rpc('rpc_canjear_club', call)))
    await Promise.all([readBillAgain(), _loadMesaClubClient()])
    if (error) mostrarNotificacion(`Error al aplicar: ${error.message}`, 'error')
    else mostrarNotificacion(done, 'success')
    return !error
  })
