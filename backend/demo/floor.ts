/** The rooms with their tables and walls, in pixels of the floor plan. */
import type { Query } from '../server/database/index.ts'
import { restaurantId } from './restaurant.ts'
import { add, idOf } from './rows.ts'

type Table = [number: string, seats: number, x: number, y: number, forma: string]
type Wall = [x: number, y: number, width: number, height: number]

// the till draws tables a little higher, so that their amount has room
const round = 'circular:92:82:0'
const square = 'cuadrada:92:86:0'
const long = 'cuadrada:210:86:0'

interface Room {
  nombre: string
  tables: Table[]
  walls: Wall[]
}

const rooms: Room[] = [
  {
    nombre: 'Comedor',
    tables: [
      // small ones along the windows
      ['1', 2, 50, 50, round],
      ['2', 2, 190, 50, round],
      ['3', 2, 330, 50, round],
      ['4', 2, 470, 50, round],
      ['5', 4, 50, 210, square],
      ['6', 4, 220, 210, square],
      ['7', 4, 390, 210, square],
      ['8', 4, 560, 210, square],
      ['9', 4, 50, 380, square],
      ['10', 8, 220, 380, long],
      ['11', 6, 510, 380, 'cuadrada:150:86:0'],
      ['12', 10, 740, 190, 'cuadrada:96:264:0'],
    ],
    walls: [
      [0, 0, 900, 14],
      [0, 0, 14, 540],
      [886, 0, 14, 540],
      // the door is in the gap
      [0, 526, 560, 14],
      [680, 526, 220, 14],
      // the counter
      [620, 60, 230, 44],
    ],
  },
  {
    nombre: 'Terraza',
    tables: [
      ['21', 4, 40, 70, round],
      ['22', 4, 200, 40, round],
      ['23', 4, 360, 70, round],
      ['24', 4, 520, 40, round],
      ['25', 2, 40, 230, square],
      ['26', 2, 200, 230, square],
      ['27', 6, 350, 230, 'cuadrada:160:86:0'],
      ['28', 3, 560, 230, square],
    ],
    // a low wall towards the quay
    walls: [[0, 370, 720, 14]],
  },
]

export const tables = rooms.flatMap(({ tables }) => tables.map(([number, seats]) => ({ number, seats })))

export const tableId = (number: string) => idOf('table', number)

/** Opens the menu of a table on a diner's phone. */
export const tableToken = (number: string) => `demo-mesa-${number}`

export async function addFloor(query: Query) {
  await add(
    query,
    'salones',
    rooms.map(({ nombre }, orden) => ({ id: idOf('room', nombre), local_id: restaurantId, nombre, orden })),
  )
  const pieces = rooms.flatMap(({ nombre, tables, walls }) => {
    const place = { local_id: restaurantId, salon_id: idOf('room', nombre) }
    return [
      ...walls.map(([pos_x, pos_y, width, height], number) => ({
        ...place,
        id: idOf('wall', `${nombre} ${number}`),
        numero_mesa: 'MUR',
        capacidad: 0,
        pos_x,
        pos_y,
        forma: `wall_h:${width}:${height}:0`,
        qr_code_data: null,
      })),
      ...tables.map(([number, seats, pos_x, pos_y, forma]) => ({
        ...place,
        id: tableId(number),
        numero_mesa: number,
        capacidad: seats,
        pos_x,
        pos_y,
        forma,
        qr_code_data: tableToken(number),
      })),
    ]
  })
  await add(query, 'mesas', pieces)
}
