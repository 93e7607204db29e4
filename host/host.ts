import { realpathSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join, resolve } from 'node:path'
import { WebSocketServer } from 'ws'
import { simulatedCloud } from '@/common/simulation'
import { Dispatcher } from './bridge/dispatcher'
import type { Folders, HostContext } from './bridge/service'
import { SocketBridge } from './bridge/socket-bridge'
import { cleanTemporary } from './files/clean-temporary'
import { makeFolder } from './files/make-folder'
import { claimData, type Claim } from './files/one-owner'
import { placePackages } from './files/seed-packages'
import { createLog } from './log'
import { systemFontFolders } from './paths/font-folders'
import { MachineAddresses } from './paths/machine-addresses'
import { PathResolver, toPagePath } from './paths/path-resolver'
import { Door } from './server/door'
import { claimBlock, DEBUG_FILE_PORT, listen } from './server/loopback'
import { PageFiles } from './server/page-files'
import type { PageSource } from './server/page-route'
import { createHostServer, type ServerParts } from './server/server'
import { services } from './services'
import { createOpenFileService } from './services/open-file'
import { openSettings } from './settings'
import { version } from './version'

const DAY_MS = 24 * 3600 * 1000

interface HostOptions {
  /** 0 takes a free port and a free block of loopback addresses. */
  port: number
  dataFolder: string
  /** The built page. */
  pageFolder: string
  /** The built packages of the machine models. */
  packagesFolder: string
  /** The script that runs before the page's own. */
  shim: string
  /** A simulated cloud runs too: the page uses it unless the settings name another one. */
  hasSimulation?: boolean
  /** Files that the first page is to open. */
  openFiles?: string[]
  write?: (line: string, level: string) => void
  /** Serves the page from its sources instead. */
  develop?: (server: Server) => Promise<DevelopedPage>
}

interface DevelopedPage {
  modules: ServerParts['modules']
  html: PageSource['html']
  close(): Promise<void>
}

interface RunningHost {
  url: string
  /** 127.a.b.1, the first address of this run's block. */
  ownAddress: string
  folders: Folders
  close(): Promise<void>
}

export async function startHost(options: HostOptions): Promise<RunningHost> {
  const folders = openFolders(options)
  const claim = await claimData(folders.root)
  try {
    return await runHost(options, folders, claim)
  } catch (error) {
    claim.leave()
    throw error
  }
}

async function runHost(options: HostOptions, folders: Folders, claim: Claim): Promise<RunningHost> {
  const log = createLog(options.write ?? (() => undefined))
  const paths = new PathResolver(folders)
  const block = await claimBlock(options.port)
  await placePackages(options.packagesFolder, folders.root)
  const clean = () => cleanTemporary(folders.temp).catch((error) => log('warn', 'temporary files:', error.message))
  void clean()
  const cleaning = setInterval(clean, DAY_MS).unref()
  const machines = new MachineAddresses(block.address)

  const bridge = new SocketBridge(() => dispatcher, log)
  const context: HostContext = {
    folders,
    ownAddress: block.address,
    resolvePath: (path, purpose) => paths.resolve(path, purpose),
    pagePath: toPagePath,
    machineAddress: (ip, port) => machines.find(ip, port),
    redirectMachine: (ip, target) => machines.redirect(ip, target),
    emit: (service, eventName, data) => bridge.emit(service, eventName, data),
    isPageOpen: (name) => bridge.isPageOpen(name),
    log,
    settings: openSettings(join(folders.root, 'host-settings.json'), log),
  }
  const dispatcher = new Dispatcher(
    [createOpenFileService(context, options.openFiles ?? []), ...services.map((create) => create(context))],
    log,
  )

  const door = new Door()
  const pageFiles = new PageFiles(folders)
  const page: PageSource = {
    shim: options.shim,
    values: () => ({
      homePath: toPagePath(folders.root),
      version,
      cloud: context.settings.get(
        'cloud',
        options.hasSimulation ? addressOf(simulatedCloud(block.address)) : undefined,
      ),
    }),
    html: async () => readFile((await pageFiles.find('index.html'))!, 'utf8'),
  }
  const parts: ServerParts = { context, door, page, pageFiles, bridge }
  const server = createHostServer(parts)
  const developed = await options.develop?.(server)
  if (developed) {
    parts.modules = developed.modules
    page.html = developed.html
  }
  await listen(server, options.port, block.address).catch(async (error) => {
    block.debugServer.close()
    throw error
  })
  const { port } = server.address() as AddressInfo
  door.open(block.address, port, [DEBUG_FILE_PORT])
  const debugFiles = openDebugDoor(block.debugServer, server, block.address, door, bridge)
  const url = `http://${block.address}:${port}/`
  await claim.tellAddress(url)

  return {
    url,
    ownAddress: block.address,
    folders,
    async close() {
      clearInterval(cleaning)
      bridge.close()
      await dispatcher.close()
      await developed?.close()
      for (const each of [server, block.debugServer, debugFiles]) {
        each.closeAllConnections()
        each.close()
      }
      claim.leave()
    },
  }
}

const addressOf = ({ address, port }: { address: string; port: number }) => `http://${address}:${port}`

function openFolders({ dataFolder, pageFolder }: HostOptions): Folders {
  makeFolder(dataFolder)
  const root = realpathSync(dataFolder)
  return { root, temp: join(root, 'temporary'), main: resolve(pageFolder), fonts: systemFontFolders() }
}

/**
 * The second door to the same dispatcher and files, for a page that finds no native host around it. Where all runs
 * share one address only the first of them has it.
 */
function openDebugDoor(bridgeServer: Server, pageServer: Server, address: string, door: Door, bridge: SocketBridge) {
  const sockets = new WebSocketServer({ noServer: true })
  bridgeServer.on('upgrade', (request, socket, head) => {
    if (door.admits(request)) sockets.handleUpgrade(request, socket, head, (client) => bridge.accept(client))
    else socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\nContent-Length: 0\r\n\r\n')
  })
  const files = createServer((request, response) => pageServer.emit('request', request, response))
  listen(files, DEBUG_FILE_PORT, address).catch(() => undefined)
  return files
}
