/** Orders that guests pick up. */
import { PedidoOnline } from '../pedir-online/index.ts'

PedidoOnline.init('Para Llevar')
