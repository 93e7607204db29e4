import { newId } from '@/common/ids'
import { middleCenter, type BridgeEvent, type BridgeReply } from './broker'
import { hostGlobals, iosHandler, isBrowser } from './platform'

/** False while the page talks to its host over the debug bridge. */
export let isNativeEnvironment = !isBrowser()

/** Everything that the host delivers comes in here, as text or as a record. */
function dispatchNativeMessage(message: string | Record<string, any>): void {
  const envelope = typeof message === 'string' ? JSON.parse(message) : message
  if (envelope.type === 'response') middleCenter.onResponse(envelope.data as BridgeReply)
  else if (envelope.type === 0) middleCenter.onResponse(envelope as BridgeReply)
  else middleCenter.processEvent(envelope.data as BridgeEvent)
}

/** Connects the broker to the native host around the page. */
export function chooseTransport(): void {
  if (!isNativeEnvironment) return
  if (window === window.top) hostGlobals.openApi = { ...hostGlobals.openApi, linkNativeCallBack: dispatchNativeMessage }
  else
    window.addEventListener('message', ({ data, source }) => {
      if (source === window.parent && data?.from === 'app' && data.resultData) dispatchNativeMessage(data.resultData)
    })
  middleCenter.delegate = {
    request(record) {
      const text = JSON.stringify(record)
      if (hostGlobals.LinkNative) hostGlobals.LinkNative.postMessage(text)
      else iosHandler('LinkNative')?.postMessage({ parameters: text })
    },
  }
}

interface BridgeOptions {
  client?: string
}

/** Switches to the debug bridge of a host on the network. */
export function initBridge(
  address: string,
  onOpen: () => void,
  onClose: () => void,
  { client = `mobile_${newId()}` }: BridgeOptions = {},
): void {
  if (!address) {
    isNativeEnvironment = true
    return
  }
  const url = address.startsWith('ws://') ? address : `ws://${address}:9527`
  hostGlobals.serverIp = url.slice('ws://'.length, url.lastIndexOf(':'))
  console.log('serverIp', hostGlobals.serverIp)
  isNativeEnvironment = false
  const socket = new WebSocket(url)
  socket.onopen = onOpen
  socket.onclose = onClose
  socket.onmessage = ({ data }) => dispatchNativeMessage(data)
  middleCenter.delegate = {
    request(record) {
      if (socket.readyState === WebSocket.OPEN) socket.send(JSON.stringify({ ...record, url, client }))
      else console.warn('websocket', '连接还没建立成功')
    },
  }
}
