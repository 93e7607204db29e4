import { rmSync } from 'node:fs'
import type { IncomingMessage } from 'node:http'
import { answerSystem } from '../discovery'
import { httpHandler, readBytes, readText, receiveFile, send } from '../http'
import { FileProgram } from '../motion/program'
import { joinHome, takeNetwork, tellNetwork } from '../networks'
import { runCommand } from './commands'
import type { TkMachine } from './tk-machine'

const LARGEST_FIRMWARE = 64 * 1024 ** 2
/** A quick move must not be over before the sender has read that it was accepted. */
const REPLY_LEAD = 20

export interface HttpApiOptions {
  /** Says the end of a move before the request is answered, to catch listeners that come too late. */
  wordsFirst: boolean
  /** Takes a firmware file and comes back with a new version. */
  upgrade(bytes: Buffer): void
}

/** The machine's HTTP interface. No reply may carry a member "code": senders read that as a failure. */
export function createHttpApi(machine: TkMachine, { wordsFirst, upgrade }: HttpApiOptions) {
  const ok = { result: 'ok' }
  const result = (accepted: boolean) => (accepted ? ok : { result: 'fail' })

  function system(query: URLSearchParams) {
    const { settings } = machine
    switch (query.get('action')) {
      case 'dotMode':
        return { dotMode: settings.locateMode }
      case 'offset':
        return { x: settings.crossX, y: settings.crossY }
      case 'usb_key_sta':
        return { usb_key_sta: machine.hasKey ? '0' : '1' }
      case 'get_working_sta':
        return { working: machine.isBusy ? '1' : '0' }
      default:
        return answerSystem(machine, query)
    }
  }

  /** Starts a move and answers whether the machine took it. */
  async function move(text: string, reply: (body: object) => void) {
    if (wordsFirst) {
      const over = new Promise((resolve) => machine.once('word', resolve))
      const accepted = machine.runText(text, 'jog')
      if (accepted) await over
      return reply(result(accepted))
    }
    const accepted = !machine.isBusy
    reply(result(accepted))
    if (accepted) setTimeout(() => machine.runText(text, 'jog'), REPLY_LEAD)
  }

  async function upload(request: IncomingMessage, isJob: boolean): Promise<boolean> {
    if (!isJob) return machine.frame(await readText(request))
    const path = await receiveFile(request, machine.folder)
    const accepted = machine.storeJob(() => new FileProgram(path))
    if (!accepted) rmSync(path)
    return accepted
  }

  return httpHandler(async (request, response) => {
    const { pathname, searchParams: query } = new URL(request.url ?? '/', 'http://machine')
    const reply = (body: object | string) => send(response, 200, body)
    switch (`${request.method} ${pathname}`) {
      case 'GET /system': {
        const body = system(query)
        return body ? reply(body) : send(response, 404, 'invalid request')
      }
      case 'GET /getlaserpowertype':
        return reply({ power: machine.power })
      case 'GET /getmachinetype':
        return reply({ type: machine.modelName })
      case 'GET /peripherystatus':
        return reply({
          sdCard: machine.hasCard ? 1 : 0,
          flameAlarmSensitivity: machine.settings.flameSensitivity,
          movingStopFlag: machine.settings.moveStop,
          limitStopFlag: machine.settings.limitSwitch,
        })
      case 'GET /ping':
        return reply(ok)
      case 'GET /progress':
        return reply({ progress: Math.round((machine.progress ?? 0) * 100) })
      case 'GET /cmd':
        runCommand(machine, query.get('cmd') ?? '')
        return reply(ok)
      case 'POST /cmd': {
        const text = await readText(request)
        const lines = text.split('\n').filter((line) => line.trim())
        if (lines.length > 1 || runCommand(machine, lines[0] ?? '') === null) return move(text, reply)
        return reply(ok)
      }
      case 'GET /cnc/data':
        if (query.get('action') === 'pause') machine.pause()
        else if (query.get('action') === 'stop') machine.stop()
        else return send(response, 404, 'invalid request')
        return reply(ok)
      case 'POST /cnc/data':
        return reply(result(await upload(request, query.get('filetype') !== '0')))
      case 'POST /upgrade': {
        const bytes = await readBytes(request, LARGEST_FIRMWARE)
        reply('OK')
        return upgrade(bytes)
      }
      case 'POST /net': {
        const [name, ...password] = (await readText(request)).split(' ')
        joinHome(machine, name, password.join(' '))
        return reply(ok)
      }
      case 'POST /net/wifi_mode':
        return reply(await tellNetwork(machine, request))
      case 'POST /net/set_wifi':
        return reply(await takeNetwork(machine, request))
      default:
        return send(response, 404, 'invalid request')
    }
  })
}
