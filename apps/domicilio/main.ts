/** Orders that are brought to the guest's home. */
import { PedidoOnline } from '../pedir-online/index.ts'

PedidoOnline.init('Domicilio')
