import { mkdtempSync, rmSync } from 'node:fs'
import { createServer, type Server as HttpServer } from 'node:http'
import type { AddressInfo, Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { WebSocketServer } from 'ws'
import { SIMULATION_PORTS } from '@/common/simulation'
import { compareVersion } from '@/common/versions'
import { answerSearches } from '../discovery'
import { listen } from '../listen'
import { createPanel } from '../panel/panel'
import { createCable } from './cable'
import { createHttpApi } from './http-api'
import { TkMachine, type TkMachineOptions } from './tk-machine'

export interface TkPorts {
  http: number
  socket: number
  cable: number
  /** Buttons and picture, for people and tests. */
  panel: number
}

export interface TkDeviceOptions extends TkMachineOptions {
  /** Loopback address of the machine. */
  address?: string
  /** 0 takes any free port. */
  ports?: Partial<TkPorts>
  /** Whether it answers the search, and whether it only knocks as older machines do. */
  discovery?: boolean | 'knock'
  /** Says the end of a move before the request is answered, to catch listeners that come too late. */
  wordsFirst?: boolean
}

const PORTS: TkPorts = { http: 8080, socket: 8081, ...SIMULATION_PORTS }

/** Seconds that a machine is away after a firmware update. */
const RESTART = 4
/** Milliseconds that the answer to an upgrade has before the machine goes. */
const REPLY_TIME = 50

/** A simulated engraver with its links: HTTP, socket, cable and discovery, and the panel with its buttons. */
export class TkDevice {
  readonly machine: TkMachine
  readonly ports: TkPorts
  private readonly folder = mkdtempSync(join(tmpdir(), 'lathmere-machine-'))
  private readonly http: HttpServer
  private readonly sockets: HttpServer
  private readonly cable: ReturnType<typeof createCable>
  private readonly panel: HttpServer
  private readonly clients = new WebSocketServer({ noServer: true })
  private stopSearch = () => {}
  private restart: NodeJS.Timeout | undefined
  /** Opening and closing wait for each other. */
  private links = Promise.resolve()

  constructor(private readonly options: TkDeviceOptions) {
    const machine = (this.machine = new TkMachine(options))
    machine.address = options.address ?? '127.0.0.1'
    this.ports = { ...PORTS, ...options.ports }
    const { wordsFirst = false } = options
    const upgrade = (bytes: Buffer) => this.upgrade(bytes)
    this.http = createServer(createHttpApi(machine, { folder: this.folder, wordsFirst, upgrade }))
    this.http.requestTimeout = 0
    this.sockets = createServer((_, response) => response.writeHead(426).end())
    this.sockets.on('upgrade', (request, socket, head) => {
      if (compareVersion(machine.version, machine.model.lastVersionWithoutSocket) < 1) return socket.destroy()
      this.clients.handleUpgrade(request, socket, head, (client) => client.on('error', () => client.terminate()))
    })
    this.cable = createCable(machine, upgrade)
    this.panel = createServer(createPanel(machine))
    machine.on('word', (word) => this.clients.clients.forEach((client) => client.send(word + '\r\n')))
    machine.on('drop', () => this.dropLinks())
    machine.on('power', (on) => {
      this.links = this.links.then(() => (on ? this.openLinks() : this.closeLinks())).catch(console.error)
    })
  }

  get panelUrl() {
    const { address, port } = this.panel.address() as AddressInfo
    return `http://${address}:${port}/`
  }

  async start(): Promise<this> {
    this.ports.panel = await listen(this.panel, this.ports.panel, this.machine.address)
    await this.openLinks()
    return this
  }

  async close() {
    clearTimeout(this.restart)
    this.machine.removeAllListeners()
    this.machine.switchPower(false)
    await this.links
    await this.closeLinks()
    this.panel.closeAllConnections()
    await closed(this.panel)
    rmSync(this.folder, { recursive: true, force: true })
  }

  private async openLinks() {
    const { ports, machine } = this
    ports.http = await listen(this.http, ports.http, machine.address)
    ports.socket = await listen(this.sockets, ports.socket, machine.address)
    ports.cable = await listen(this.cable.server, ports.cable, machine.address)
    const { discovery } = this.options
    if (!discovery) return
    const describe = () => ({ name: machine.settings.name, version: machine.version })
    this.stopSearch = answerSearches(machine.address, describe, discovery === 'knock')
  }

  private async closeLinks() {
    const ends = [this.http, this.sockets, this.cable.server].map(closed)
    this.stopSearch()
    this.dropLinks()
    await Promise.all(ends)
  }

  private dropLinks() {
    this.clients.clients.forEach((client) => client.terminate())
    this.cable.sockets.forEach((socket) => socket.destroy())
    this.http.closeAllConnections()
    this.sockets.closeAllConnections()
  }

  /** A firmware file names its version; without one the machine counts on. */
  private upgrade(bytes: Buffer) {
    const named = /"version":\s*"([\d.]+)"/.exec(bytes.toString('latin1', 0, 4096))
    const [main, model, build] = this.machine.version.split('.')
    const version = named?.[1] ?? `${main}.${model}.${String(Number(build) + 1).padStart(3, '0')}`
    const away = Math.max(200, (RESTART * 1000) / this.machine.timeFactor)
    this.restart = setTimeout(() => {
      this.machine.switchPower(false)
      this.machine.version = version
      this.restart = setTimeout(() => this.machine.switchPower(true), away)
    }, REPLY_TIME)
  }
}

export const startTkDevice = (options: TkDeviceOptions) => new TkDevice(options).start()

const closed = (server: Server) =>
  new Promise<void>((resolve) => (server.listening ? server.close(() => resolve()) : resolve()))
