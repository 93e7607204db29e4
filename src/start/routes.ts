import type { RouteRecordRaw } from 'vue-router'
import type { ScreenName } from '@/extension-framework'

declare module 'vue-router' {
  interface RouteMeta {
    /** A screen that machines may bring. */
    screen?: ScreenName
    /** Message key; without one the screen has a bar of its own. */
    heading?: string
  }
}

const machineScreen = (name: string, screen: ScreenName, heading?: string): RouteRecordRaw => ({
  path: `/${name}`,
  name,
  meta: { screen, heading },
  component: () => import('@/device/screens/machine/MachineScreenPage.vue'),
})

/** Every page is loaded when it is first opened. */
export const routes: RouteRecordRaw[] = [
  { path: '/:pathMatch(.*)*', redirect: '/' },
  { path: '/', name: '/', redirect: '/main' },
  {
    path: '/main',
    name: 'main',
    redirect: '/main/home',
    component: () => import('@/pages/app/shell/MainTabsPage.vue'),
    children: [
      { path: 'home', name: 'home', component: () => import('@/pages/app/home/HomePage.vue') },
      { path: 'projects', name: 'projects', component: () => import('@/pages/app/projects/ProjectsPage.vue') },
    ],
  },
  { path: '/editor', name: 'editor', component: () => import('@/pages/editor/EditorPage.vue') },
  {
    path: '/more-material',
    name: 'more-material',
    component: () => import('@/pages/materials/MaterialsPage.vue'),
  },
  {
    path: '/custom-material',
    name: 'custom-material',
    component: () => import('@/pages/materials/custom/CustomMaterialPage.vue'),
  },
  {
    path: '/personal-setting',
    name: 'personal-setting',
    component: () => import('@/pages/app/settings/PersonalSettingPage.vue'),
  },
  { path: '/system-about', name: 'system-about', component: () => import('@/pages/app/about/AboutPage.vue') },
  {
    path: '/local-debug',
    name: 'local-debug',
    component: () => import('@/pages/app/developer/DeveloperPage.vue'),
  },
  { path: '/privacy', name: 'privacy', component: () => import('@/pages/app/privacy/PrivacyPage.vue') },
  {
    path: '/device-setting',
    name: 'device-setting',
    component: () => import('@/device/screens/machine/DeviceSettingPage.vue'),
  },
  {
    path: '/upgrade',
    name: 'upgrade',
    component: () => import('@/device/screens/accessory-upgrade/AccessoryUpgradePage.vue'),
  },
  { path: '/new-device', name: 'new-device', component: () => import('@/device/screens/wizard/NewDevicePage.vue') },
  {
    path: '/configWifiByHotspot',
    name: 'configWifiByHotspot',
    component: () => import('@/device/screens/network/ConfigWifiPage.vue'),
  },
  {
    path: '/modifyHotspotPwd',
    name: 'modifyHotspotPwd',
    component: () => import('@/device/screens/network/HotspotPasswordPage.vue'),
  },
  {
    path: '/secondary-calibration',
    name: 'secondary-calibration',
    component: () => import('@/device/screens/calibration/CalibrationPage.vue'),
  },
  machineScreen('laser-calibration', 'PhoneCalibrate'),
  machineScreen('brush-manage', 'PhoneBrushManager', 'device.nl2.pen_manger'),
  machineScreen('ink-print-head-test', 'InkPrintHeadTest', 'device.nl2.ink_module_test'),
  machineScreen('extender-wizard', 'ExtenderWizard'),
  machineScreen('light-calibration', 'LightCalibration'),
  { path: '/process', name: 'process', component: () => import('@/processing/preview/ProcessPage.vue') },
  // Every control of the kit in its states, while developing.
  ...(import.meta.env.DEV ? [{ path: '/kit', component: () => import('@/kit/gallery/Gallery.vue') }] : []),
]
