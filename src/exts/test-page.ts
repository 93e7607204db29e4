/*
 * Builds a test page on the host's own code: files and kit work in the context's data folder, and
 * a proxy listens before the page is handed out. A test creates a machine from a model, gets a
 * line over the network or a simulated cable, and attaches the two, which identifies the machine
 * and connects it. What is opened on the way leaves its closing step in one shared list, and
 * close() runs that list backwards, so later things end before those they rest on.
 */
import { cpSync, existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import { dirname, resolve } from 'node:path'
import { pick } from 'es-toolkit'
import { WebSocket } from 'ws'
import { hostGlobals } from '@/app/bridge/platform'
import { apiParserNext } from '@/app/http/api-parser'
import { commandRunner } from '@/device/links/command-runner'
import { connectionOf, type Connection, type MachineLink } from '@/device/links/machine-link'
import { SocketProtocol, type MachineSocket } from '@/device/links/socket-protocol'
import { createMachine, type Driver, type Machine, type MachineInfo, type Model } from '@lathmere/framework'
import { createTestApp } from '@/extension-framework/machine/test-app'
import type { HostContext } from '../../host/bridge/service'
import { tasks } from '../../host/kit/tasks'
import { asForm, uploadPieces } from '../../host/net/upload'
import { proxyRoute } from '../../host/server/proxy-route'
import { simulatedPorts } from '../../host/serial/transport'
import { archiveMethods } from '../../host/services/files/archives'
import { createSerialService } from '../../host/services/serial'
import { createTestContext } from '../../host/services/test-context'

const FILE_SERVER_PORT = 12332

/** The path of a file; names without one lie in the data folder. */
const pathOf = ({ folders }: HostContext, name: string) => resolve(folders.root, name)

/** The host's files, as the page asks for them. */
function testFiles(context: HostContext) {
  const path = (name: string) => pathOf(context, name)
  const files = {
    async write(name: string, data: string | Uint8Array | Blob) {
      mkdirSync(dirname(path(name)), { recursive: true })
      // A Blob has to be turned into bytes first, as writeFileSync takes text or byte views; the
      // folder was made beforehand, because writing does not create it.
      writeFileSync(path(name), data instanceof Blob ? new Uint8Array(await data.arrayBuffer()) : data)
    },
    async copy(from: string, to: string) {
      mkdirSync(dirname(path(to)), { recursive: true })
      cpSync(path(from), path(to), { recursive: true })
    },
    getPath: path,
    exists: async (name: string) => existsSync(path(name)),
    readText: async (name: string) => readFileSync(path(name), 'utf8'),
    getFileSize: async (name: string) => statSync(path(name)).size,
    emptyAppDirSync: async (name: string) => rmSync(path(name), { recursive: true, force: true }),
    ...pick(archiveMethods(context), ['createTarFile', 'zipFiles', 'zipDir']),
    copyFileToNewFile: async ({ oldFile, newFile }: Record<string, string>) => files.copy(oldFile, newFile),
  }
  return files
}

/** The host's algorithm kit, without its worker threads. */
function testKit(context: HostContext) {
  const path = (name: string) => pathOf(context, name)
  return {
    killGcodeGenerate: async () => undefined,
    async qcmHandle(name: string, request: any) {
      if (name === 'GenSurfaceSync') return { code: 0, ResultJson: tasks.surfaceGrid(request) }
      if (name === 'CheckUnbreakSync')
        return { code: 0, Result: tasks.checkTabs(path(request.inputDir), request.JsonName) ? 'OK' : 'NO' }
      // Any name other than the two above ends up here as a cylinder fit, so a further routine
      // needs its own branch before this line.
      await tasks.fitCylinder(request)
      return { code: 0 }
    },
    async svgJsonToPng({ svgJsonPath, pngDir }: any) {
      await tasks.svgListToPng(path(svgJsonPath), path(pngDir))
      return { code: 0 }
    },
    sliceImage: (count: number, picture: string, folder: string, id: string) =>
      tasks.slicePicture({ picture: path(picture), folder: path(folder), id, count }),
    async inkJetMdb({ inputDir, outputDir, manifestName }: Record<string, string>) {
      await tasks.writePrintData({ inputDir: path(inputDir), outputDir: path(outputDir), manifestName })
    },
    async genGCode({ inputDir, outputFile, manifestName, funcName: routine, toolType, preview_path: preview }: any) {
      // A preview that was not asked for stays empty. Resolving it would fail on undefined, and
      // would turn an empty name into the data folder itself.
      const files = { inputDir: path(inputDir), outputFile: path(outputFile), previewFile: preview && path(preview) }
      await tasks.generateGcode({ ...files, manifestName, routine, toolType })
      return { code: 0 }
    },
  }
}

interface Opener {
  readonly context: HostContext
  /** Whatever is opened for the test ends with it, the last first. */
  atEnd(close: () => unknown): void
}

/** Opens the line to a machine in the network. Older ones have no socket. */
async function openLine({ context, atEnd }: Opener, address: string, hasSocket = true): Promise<MachineLink> {
  // The socket protocol is built before anybody has set callbacks, so it calls through these two
  // variables. Messages that come before setMsgCallback are dropped, and a callback set later
  // replaces the earlier one.
  let receive: (text: string) => void = () => undefined
  let lose = () => undefined as unknown
  const words = new SocketProtocol({
    open: (url) => new WebSocket(url) as MachineSocket,
    report({ type, data }) {
      if (type === 'message') receive(data)
      else if (type === 'close') lose()
    },
    log: () => undefined,
  })
  if (hasSocket) await words.createSocket({ url: `ws://${address}:8081`, isHeartbeat: false })
  atEnd(words.closeSocket)
  const line: Partial<MachineLink> = {
    kind: 'WIFI',
    apisOf: (table) => apiParserNext(table, address, commandRunner(words.execCmd)),
    async upload(name, { signal, onProgress }, { url, around, isBare } = {}) {
      // The upload is the head, the file's content and the tail in this order, with empty text
      // where there is no frame. A bare upload sends these pieces as the body without extra
      // headers; otherwise they become one form field named 'file'.
      const pieces = [around?.head ?? '', { file: pathOf(context, name) }, around?.tail ?? '']
      const form = isBare ? { pieces, headers: {} } : asForm([{ name: 'file', fileName: 'tmp.gcode', pieces }])
      const about = { machineAddress: context.machineAddress, signal, headers: form.headers, onProgress }
      return JSON.parse(await uploadPieces(`http://${address}:8080${url}`, form.pieces, about))
    },
    setMsgCallback: (callback) => {
      receive = callback
    },
    setDisconnectCallback: (callback) => {
      lose = callback
    },
  }
  return line as MachineLink
}

/** The first port that there is, on a cable to a simulated machine. */
async function openCable({ context, atEnd }: Opener): Promise<MachineLink> {
  const [{ DeApi }, { SerialPort }, { SerialDevice }] = await Promise.all([
    import('@/app/services/de-api'),
    import('@/app/services/serial-port'),
    import('@/device/links/serial-device'),
  ])
  const ports: InstanceType<typeof SerialPort>[] = []
  // Events of the serial service go to all ports opened so far, whichever service name they carry;
  // before the first opening the list is empty and they reach nobody.
  const emit = (_service: string, eventName: string, data: any) => ports.forEach((port) => port.take(eventName, data))
  const serial = createSerialService(simulatedPorts)({ ...context, emit })
  atEnd(() => serial.close?.())
  const [{ path: name }] = (await serial.methods.list()) as { path: string }[]
  const ask = async (method: string, ...values: unknown[]) => serial.methods[method](...values)
  // Stands in for the page's own way to open a port, so it must be set before init() below. The
  // port joins the list before the service is asked to open it, so that data arriving during the
  // opening already finds it.
  DeApi.serial.open = async (settings) => {
    const port = new SerialPort(name, ask as never, async () => '')
    ports.push(port)
    await ask('open', settings)
    return port
  }
  return new SerialDevice({ path: name, baudRate: 230400 }).init()
}

/** Passes the page's requests on to machines. */
async function serveProxy({ context, atEnd }: Opener, address: string): Promise<void> {
  const proxy = proxyRoute(context)
  const server = createServer((request, response) => void proxy(request, response))
  hostGlobals.serverIp = address
  await new Promise<void>((resolve) => server.listen(FILE_SERVER_PORT, address, resolve))
  // close() by itself only stops new connections and lets busy ones run on; cutting those as well
  // keeps an unfinished request from holding the port.
  atEnd(() => server.close().closeAllConnections())
}

/** The application as machines see it, with the real host's files, network and algorithm kit, for tests. */
export async function createTestPage() {
  const { context, block, remove } = createTestContext()
  // The context's removal goes in first and therefore runs last, when the lines, machines and
  // proxy that use it have been closed.
  const closers: (() => unknown)[] = [remove]
  const atEnd = (close: () => unknown) => void closers.push(close)
  const opener: Opener = { context, atEnd }
  const files = testFiles(context)
  const kit = testKit(context)
  /** The browser's, whichever of its pages a machine is created in. */
  const { storage } = createTestApp().app
  await serveProxy(opener, `${block}.1`)

  return {
    context,
    block,
    files,
    kit,
    lineTo: (address: string, hasSocket?: boolean) => openLine(opener, address, hasSocket),
    cable: () => openCable(opener),
    atEnd,
    async close() {
      for (const close of closers.reverse()) await close()
    },
    create<Info extends MachineInfo, D extends Driver>(model: Model<Info, D>, more: object = {}) {
      // The shared files, kit and storage come first, so a test can replace each of them through
      // `more`. Machines created without that see the same storage, as if made in several pages of
      // one browser.
      const { app, told } = createTestApp({ files, kit, storage, ...more })
      return { machine: createMachine(model, app), told }
    },
    async attach<Info extends MachineInfo, D extends Driver>(
      machine: Machine<Info, D>,
      line: MachineLink,
    ): Promise<Connection> {
      const link = connectionOf(line)
      // Registered before the machine is asked who it is: if identifying or connecting fails, the
      // link is still ended with the page. The identity is awaited first, since connect() takes it
      // as an argument.
      atEnd(link.end)
      await machine.connect(link, await machine.model.identify(link))
      return link
    },
  }
}
export type TestPage = Awaited<ReturnType<typeof createTestPage>>
