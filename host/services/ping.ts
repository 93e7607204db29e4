import { connect, isIP } from 'node:net'
import type { CreateService } from '../bridge/service'

const MACHINE_PORT = 8080

/** Watches whether machines can still be reached, and tells once when one cannot. */
export const createPingService: CreateService = ({ emit, machineAddress }) => {
  const watches = new Map<string, NodeJS.Timeout>()
  const ignored = new Set<string>()

  /** A refused connection is a sign of life too, but not on loopback addresses, where the computer itself refuses. */
  function isAlive(ip: string, timeout: number) {
    const address = machineAddress(ip, MACHINE_PORT)
    return new Promise<boolean>((resolve) => {
      const socket = connect({ ...address, timeout })
      const settle = (alive: boolean) => {
        socket.destroy()
        resolve(alive)
      }
      socket.once('connect', () => settle(true))
      socket.once('timeout', () => settle(false))
      socket.on('error', (error: NodeJS.ErrnoException) =>
        settle(error.code === 'ECONNREFUSED' && !address.host.startsWith('127.')),
      )
    })
  }

  function watch(ip: string, maxCount: number, interval: number) {
    let failures = 0
    const check = async () => {
      const started = Date.now()
      const alive = await isAlive(ip, interval)
      if (watches.get(ip) !== timer) return
      failures = alive || ignored.has(ip) ? 0 : failures + 1
      if (failures >= maxCount) {
        watches.delete(ip)
        emit('qping', 'pingHeartCheck', [ip])
      } else plan(Math.max(0, interval - (Date.now() - started)))
    }
    let timer: NodeJS.Timeout
    const plan = (delay: number) => {
      timer = setTimeout(check, delay)
      watches.set(ip, timer)
    }
    plan(0)
  }

  function stop(ip: string) {
    clearTimeout(watches.get(ip))
    watches.delete(ip)
  }

  return {
    name: 'qping',
    methods: {
      /** The interval is in seconds. */
      pingHeartCheck(ip: string, maxCount: number, interval: number) {
        if (!isIP(ip)) throw new Error(`${ip} is no address`)
        stop(ip)
        watch(ip, maxCount, interval * 1000)
        return true
      },
      pingHeartStop(ip: string) {
        stop(ip)
        return true
      },
      isIgnorePingResult(ignore: boolean, ip: string) {
        if (ignore) ignored.add(ip)
        else ignored.delete(ip)
        return true
      },
    },
    close: () => [...watches.keys()].forEach(stop),
  }
}
