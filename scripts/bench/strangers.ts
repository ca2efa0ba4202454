/** Strangers who connect to the service at the given address and ask for all that a page can follow. */
import { WebSocket } from 'ws'

const [, , url] = process.argv

const tables = [
  'mesas',
  'comandas',
  'carrito_compartido',
  'menus',
  'productos',
  'categorias',
  'modificadores',
]
const channels = Array.from({ length: 50 }, (_, channel) =>
  JSON.stringify({
    type: 'join',
    channel,
    name: `${channel}`,
    changes: Array.from({ length: 20 }, (_, n) => ({ table: tables[n % tables.length] })),
  }),
)

function come() {
  const socket = new WebSocket(`${url.replace('http', 'ws')}/live`)
  socket.on('open', () => {
    for (const message of ['{"type":"identify"}', ...channels]) socket.send(message)
  })
  socket.on('error', () => {})
  socket.on('close', () => setTimeout(come, 1000))
}

for (let stranger = 0; stranger < 500; stranger++) setTimeout(come, 2 * stranger)
