import type { CreateService, HostContext } from '../bridge/service'
import { LinePort } from '../serial/line-port'
import { allPorts, type SerialTransport } from '../serial/transport'

interface UploadOptions {
  /** Path of the job file. */
  name: string
  headCode?: string
  tailCode?: string
}

/**
 * Machines on a USB cable. Every event names the port's path: "data" brings a line, "close" the end of the port,
 * "uploadFile" how much of a job was sent, 0 to 1.
 */
export const createSerialService =
  (createTransport: (context: HostContext) => SerialTransport = allPorts): CreateService =>
  (context) => {
    const { emit, resolvePath } = context
    const transport = createTransport(context)
    const ports = new Map<string, LinePort>()

    const portAt = (path: string) => {
      const port = ports.get(path)
      if (!port) throw new Error(`The serial port ${path} is not open`)
      return port
    }

    async function open({ path, baudRate }: { path: string; baudRate: number }) {
      if (ports.has(path)) throw new Error(`The serial port ${path} is in use`)
      const connection = await transport.open(path, baudRate)
      const port = new LinePort(
        connection,
        (data) => emit('qserial', 'data', { path, data }),
        () => {
          if (ports.get(path) === port) ports.delete(path)
          emit('qserial', 'close', { path })
        },
      )
      ports.set(path, port)
      return true
    }

    return {
      name: 'qserial',
      methods: {
        list: () => transport.list(),
        open,
        hasOpen: (path: string) => ports.has(path),
        close: async (path: string) => ports.get(path)?.close(),
        write(path: string, data: string | number[]) {
          portAt(path).write(typeof data === 'string' ? data : Uint8Array.from(data))
          return true
        },
        getData: (path: string, command: string, argument = '', timeout = 1000) =>
          portAt(path).ask(argument ? `${command} ${argument}` : command, timeout),
        setData(path: string, command: string, argument = '') {
          portAt(path).write(argument ? `${command} ${argument}` : command)
          return true
        },
        uploadFile: (path: string, { name, headCode = '', tailCode = '' }: UploadOptions) =>
          portAt(path).sendJob({ head: headCode, path: resolvePath(name), tail: tailCode }, (progress) =>
            emit('qserial', 'uploadFile', { path, progress }),
          ),
        closeReadFile: (path: string) => ports.get(path)?.stopJob(),
      },
      close: async () => void (await Promise.all([...ports.values()].map((port) => port.close()))),
    }
  }
