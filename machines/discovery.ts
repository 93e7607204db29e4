import { createSocket } from 'node:dgram'
import { connect } from 'node:net'

const GROUP = '224.0.1.77'
const PORT = 20000
const ANSWER_PORT = 20001

export interface Announcement {
  name: string
  version: string
}

/**
 * Answers the search for machines. Older ones only knock at the searcher's port instead of sending a datagram. A search
 * is heard by every machine on the computer, so only those of the searcher's own block answer.
 */
export function answerSearches(address: string, describe: () => Announcement, knocks = false): () => void {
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
      const text = JSON.stringify({ ip: address, ...describe() })
      answer.send(text, sender.port, sender.address, () => answer.close())
    })
  })
  socket.bind(PORT, GROUP, () => {
    try {
      socket.addMembership(GROUP, address)
    } catch {
      stop()
    }
  })
  return stop
}

const blockOf = (address: string) => address.slice(0, address.lastIndexOf('.'))
