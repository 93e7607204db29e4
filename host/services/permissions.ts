import type { CreateService } from '../bridge/service'

/** Decision of the user; "ask" is decided by the next question. */
type Decision = 'granted' | 'refused' | 'ask'

/** Switches in the phone's settings that the user turns on and off. */
const SWITCHES = ['wifiOn', 'locationOn', 'preciseLocationOn', 'bluetooth.on']
const PERMISSIONS = ['location', 'bluetooth', 'internet', 'camera', 'photo'].map((name) => 'permission.' + name)

/** A desktop has no permissions of a phone: the settings hold what the page is told. */
export const createPermissionService: CreateService = ({ settings }) => {
  const key = (name: string) => 'permission.' + name
  const decision = (name: string) => settings.get<Decision>(key(name), 'granted')

  const isGranted = (name: string) => () => decision(name) === 'granted'
  const grant = (name: string) => () => {
    if (decision(name) === 'ask') settings.set(key(name), 'granted')
    return decision(name) === 'granted'
  }

  return {
    name: 'qpermission',
    methods: {
      isLocationOpen: () => settings.get('locationOn', true),
      isAccuracyLocationOpen: () => settings.get('preciseLocationOn', true),
      isGrantedLocationPermission: isGranted('location'),
      grantLocationPermission: grant('location'),
      isGrantedInternetPermission: isGranted('internet'),
      grantInternetPermission: grant('internet'),
      isGrantedCameraPermission: isGranted('camera'),
      grantCameraPermission: grant('camera'),
      isGrantedPhotoPermission: isGranted('photo'),
      grantPhotoPermission: grant('photo'),
      readPhoneSettings: () =>
        Object.fromEntries([
          ...SWITCHES.map((name) => [name, settings.get(name, true)]),
          ...PERMISSIONS.map((name) => [name, settings.get<Decision>(name, 'granted') === 'granted']),
        ]),
      changePhoneSetting(name: string, isOn: boolean) {
        if (SWITCHES.includes(name)) settings.set(name, isOn)
        else if (PERMISSIONS.includes(name)) settings.set(name, isOn ? 'granted' : 'refused')
        else throw new Error(`A phone has no setting ${name}`)
        return true
      },
    },
  }
}
