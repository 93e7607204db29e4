import { application } from './activity'
import { element, openLayer } from './layer'
import type { PageHost } from './page-host'
import style from './phone-settings.css?inline'

const TEXTS = {
  en: {
    title: 'Phone settings',
    about: 'What a phone’s system would show. Lathmere plays it here.',
    back: 'Back to Lathmere',
    networks: 'Networks',
    password: 'Password',
    join: 'Join',
    refused: 'This network can’t be joined. Is the password right?',
    joined: 'Connected',
    system: 'System',
    permissions: 'Lathmere may use',
    wifiOn: 'Wi-Fi',
    locationOn: 'Location services',
    preciseLocationOn: 'Precise location',
    'bluetooth.on': 'Bluetooth',
    'permission.location': 'Location',
    'permission.bluetooth': 'Bluetooth',
    'permission.internet': 'Local network',
    'permission.camera': 'Camera',
    'permission.photo': 'Photos',
  },
  zh: {
    title: '手机设置',
    about: '由 Lathmere 模拟的手机系统设置。',
    back: '返回 Lathmere',
    networks: '网络',
    password: '密码',
    join: '加入',
    refused: '无法加入此网络。密码正确吗？',
    joined: '已连接',
    system: '系统',
    permissions: 'Lathmere 可以使用',
    wifiOn: 'Wi-Fi',
    locationOn: '定位服务',
    preciseLocationOn: '精确位置',
    'bluetooth.on': '蓝牙',
    'permission.location': '位置',
    'permission.bluetooth': '蓝牙',
    'permission.internet': '本地网络',
    'permission.camera': '相机',
    'permission.photo': '照片',
  },
}

interface Network {
  ssid: string
  hasPassword: boolean
}

const JOINED = -1
const LOOK_EVERY = 2000

/** The settings of the phone that the host plays, over the page; for the application its user is away meanwhile. */
export class PhoneSettings {
  isOpen = false
  private texts = TEXTS.en
  private readonly networks = element('ul')
  private readonly switches = element('div')
  /** The network whose password is asked for. */
  private asked = ''
  private timer: ReturnType<typeof setInterval> | undefined

  constructor(private readonly host: PageHost) {}

  readonly open = () => {
    if (this.isOpen) return true
    this.isOpen = true
    this.texts = TEXTS[document.documentElement.lang.startsWith('zh') ? 'zh' : 'en']
    const { title, about, back, networks } = this.texts
    openLayer({
      title,
      back,
      style,
      content: [
        element('h1', { textContent: title }),
        element('p', { textContent: about }),
        element('h2', { textContent: networks }),
        this.networks,
        this.switches,
      ],
      onClose: () => this.end(),
    })
    application.openApi?.onPause?.('', '')
    void this.showSwitches()
    void this.showNetworks()
    this.timer = setInterval(() => this.asked || this.showNetworks(), LOOK_EVERY)
    return true
  }

  private end() {
    clearInterval(this.timer)
    this.isOpen = false
    this.asked = ''
    application.openApi?.onDidActive?.('', '')
  }

  private async showSwitches() {
    const values: Record<string, boolean> = await this.host.call('qpermission', 'readPhoneSettings')
    const { system, permissions } = this.texts
    const rows = (isPermission: boolean) =>
      Object.entries(values)
        .filter(([name]) => name.startsWith('permission.') === isPermission)
        .map(([name, isOn]) => this.createSwitch(name, isOn))
    this.switches.replaceChildren(
      element('h2', { textContent: system }),
      element('ul', {}, ...rows(false)),
      element('h2', { textContent: permissions }),
      element('ul', {}, ...rows(true)),
    )
  }

  private createSwitch(name: string, isOn: boolean) {
    const button = element('button', { role: 'switch', ariaChecked: String(isOn) })
    button.textContent = this.texts[name as keyof typeof this.texts]
    button.onclick = async () => {
      const isNowOn = button.ariaChecked !== 'true'
      await this.host.call('qpermission', 'changePhoneSetting', name, isNowOn)
      button.ariaChecked = String(isNowOn)
      void this.showNetworks()
    }
    return element('li', {}, button)
  }

  private async showNetworks() {
    const [list, current, isOn] = await Promise.all([
      this.host.call('qwifi', 'getWifiList') as Promise<string>,
      this.host.call('qwifi', 'getWifiName') as Promise<string>,
      this.host.call('qwifi', 'isWifiOpen') as Promise<boolean>,
    ])
    // Whoever types a password keeps the field.
    if (this.asked) return
    const found: Network[] = isOn ? JSON.parse(list) : []
    this.networks.replaceChildren(...found.map((network) => this.createNetwork(network, network.ssid === current)))
  }

  private createNetwork({ ssid, hasPassword }: Network, isJoined: boolean) {
    const about = isJoined ? this.texts.joined : hasPassword ? this.texts.password : ''
    const button = element('button', {}, ssid, element('small', { textContent: about }))
    const row = element('li', {}, button)
    button.onclick = async () => {
      const wasAsked = this.asked === ssid
      this.asked = ''
      if (wasAsked) return this.showNetworks()
      if (isJoined) return
      // The phone remembers the home's own. Meanwhile the row stays: the field may have to go into it.
      this.asked = ssid
      const isRefused = !(await this.join(ssid, ''))
      if (!isRefused || this.asked !== ssid) return
      if (!hasPassword) {
        this.asked = ''
        return
      }
      this.networks.querySelector('form')?.remove()
      row.append(this.createForm(ssid))
      row.querySelector('input')!.focus()
    }
    return row
  }

  private createForm(ssid: string) {
    const { password, join, refused } = this.texts
    const field = element('input', { type: 'password', placeholder: password, ariaLabel: password, required: true })
    const fault = element('p', { role: 'alert' })
    const form = element('form', {}, field, element('button', { textContent: join }), fault)
    form.onsubmit = async (event) => {
      event.preventDefault()
      fault.textContent = ''
      if (!(await this.join(ssid, field.value))) fault.textContent = refused
    }
    return form
  }

  private async join(ssid: string, password: string): Promise<boolean> {
    const isJoined = (await this.host.call('qwifi', 'connectWifi', ssid, password)) === JOINED
    if (isJoined) {
      this.asked = ''
      await this.showNetworks()
    }
    return isJoined
  }
}
