import type { IncomingMessage, ServerResponse } from 'node:http'
import sharp from 'sharp'
import { FAULTS, type TkMachine } from '../tk/tk-machine'
import page from './panel.html?raw'
import { packTiles } from './tiles'

/** What can be done at the machine; also the body of POST /control. */
export type PanelAction =
  | { action: 'start' | 'cancel' | 'card-job' | 'drop' | 'clear' }
  | { action: 'key' | 'card' | 'power'; on: boolean }
  | { action: 'fault'; word: string }
  | { action: 'move'; x: number; y: number }
  | { action: 'speed'; factor: number }

const SHOWN_WORDS = 8

/** The page of a machine: its bed, its buttons, and the same for tests. */
export function createPanel(machine: TkMachine) {
  const words: string[] = []
  machine.on('word', (word) => {
    words.unshift(word)
    words.length = Math.min(words.length, SHOWN_WORDS)
  })

  const state = () => ({
    model: machine.modelName,
    name: machine.settings.name,
    serialNumber: machine.serialNumber,
    version: machine.version,
    address: machine.address,
    hotspot: { name: machine.hotspot.name, hasPassword: machine.hotspot.password !== '' },
    power: machine.power,
    timeFactor: machine.timeFactor,
    state: machine.state,
    activity: machine.activity,
    progress: machine.progress ?? null,
    position: machine.position,
    bed: machine.bed,
    needsKey: machine.model.hasKey,
    hasKey: machine.hasKey,
    hasCard: machine.hasCard,
    lightPower: machine.lightPower,
    revision: machine.picture.revision,
    sheet: machine.picture.sheet,
    complaints: machine.complaints,
    words,
    faults: FAULTS,
  })

  function act(request: PanelAction) {
    switch (request.action) {
      case 'start':
        return machine.pressStart()
      case 'cancel':
        return machine.pressCancel()
      case 'card-job':
        return machine.startFromCard()
      case 'drop':
        return machine.dropLinks()
      case 'clear':
        return machine.picture.clear()
      case 'key':
        return machine.turnKey(request.on)
      case 'card':
        machine.hasCard = request.on
        return
      case 'power':
        return machine.switchPower(request.on)
      case 'fault':
        return machine.raise(request.word)
      case 'move':
        return machine.moveHead(request.x, request.y)
      case 'speed':
        machine.timeFactor = Math.max(1, Number(request.factor) || 1)
        return
      default:
        throw new Error('Unknown action')
    }
  }

  async function answer(request: IncomingMessage, response: ServerResponse) {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://machine')
    const reply = (type: string, body: string | Uint8Array) => {
      response.writeHead(200, { 'Content-Type': type, 'Cache-Control': 'no-store' }).end(body)
    }
    const replyState = () => reply('application/json', JSON.stringify(state()))
    switch (`${request.method} ${pathname}`) {
      case 'GET /':
        return reply('text/html; charset=utf-8', page)
      case 'GET /state':
        return replyState()
      case 'GET /tiles':
        return reply('application/octet-stream', packTiles(machine.picture, Number(searchParams.get('since') ?? 0)))
      case 'GET /picture.png':
        return reply('image/png', await drawPicture(machine))
      case 'POST /control': {
        act(JSON.parse(await readBody(request)))
        return replyState()
      }
      case 'POST /join': {
        const { password } = JSON.parse(await readBody(request))
        return reply('application/json', JSON.stringify(password === machine.hotspot.password))
      }
      default:
        response.writeHead(404).end()
    }
  }

  return (request: IncomingMessage, response: ServerResponse) => {
    answer(request, response).catch((error) => response.writeHead(400).end(String(error?.message ?? error)))
  }
}

/** Black on white, one pixel a cell. */
export function drawPicture({ picture, bed }: TkMachine): Promise<Buffer> {
  const width = Math.ceil(bed.width * 10)
  const height = Math.ceil(bed.height * 10)
  const cells = picture.read({ left: 0, top: 0, right: width, bottom: height })
  for (let index = 0; index < cells.length; index++) cells[index] = 255 - cells[index]
  return sharp(cells, { raw: { width, height, channels: 1 } })
    .png()
    .toBuffer()
}

async function readBody(request: IncomingMessage) {
  const parts: Buffer[] = []
  for await (const part of request) parts.push(part as Buffer)
  return Buffer.concat(parts).toString()
}
