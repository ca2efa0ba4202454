/** Orders that are brought to the guest's home. */
import * as address from '../pedir-online/address.ts'
import { askForAddress } from '../pedir-online/frame.ts'
import { PedidoOnline } from '../pedir-online/index.ts'

askForAddress(address)
PedidoOnline.init('Domicilio')
