import { createSocket } from 'node:dgram'
import { connect } from 'node:net'
import type { Query } from './envelope'
import type { SimulatedMachine } from './machine'

const GROUP = '224.0.1.77'
const SEARCH_PORT = 20000
const ANSWER_PORT = 20001

/**
 * Answers the search for machines. Older ones only knock at the searcher's port instead of sending a datagram. A search
 * is heard by every machine on the computer, so only those of the searcher's own block answer.
 */
export function answerSearches(machine: SimulatedMachine, knocks = false): () => void {
  const { address } = machine
  const socket = createSocket({ type: 'udp4', reuseAddr: true })
  let isOpen = true
  const stop = () => {
    if (isOpen) socket.close()
    isOpen = false
  }
  // Without multicast a machine is still found by its address.
  socket.on('error', stop)
  socket.on('message', (_, sender) => {
    if (blockOf(sender.address) !== blockOf(address)) return
    if (knocks) {
      const knock = connect({ host: sender.address, port: ANSWER_PORT, localAddress: address }, () => knock.end())
      knock.on('error', () => knock.destroy())
      return
    }
    const answer = createSocket('udp4')
    answer.on('error', () => answer.close())
    answer.bind(0, address, () => {
      const text = JSON.stringify({ ip: address, name: machine.name, version: machine.version })
      answer.send(text, sender.port, sender.address, () => answer.close())
    })
  })
  socket.bind(SEARCH_PORT, GROUP, () => {
    try {
      socket.addMembership(GROUP, address)
    } catch {
      stop()
    }
  })
  return stop
}

const blockOf = (address: string) => address.slice(0, address.lastIndexOf('.'))

/** Answers the question at "/system" by which a search learns what a machine is; others have no answer here. */
export function answerSystem(machine: SimulatedMachine, { action, name }: Query): object | undefined {
  const { version, serialNumber } = machine
  switch (action) {
    case 'version':
      return { version, sn: serialNumber }
    case 'version_v2':
      return { package_version: version, machine_type: serialNumber, version: machine.boards }
    case 'get_dev_name':
      return { name: machine.name }
    case 'set_dev_name':
      if (!name) return undefined
      machine.name = name
      return { result: 'ok' }
    case 'mac':
      return { mac: '02:00:00:' + machine.address.split('.').slice(1).map(hex).join(':') }
  }
}

const hex = (part: string) => Number(part).toString(16).padStart(2, '0')
