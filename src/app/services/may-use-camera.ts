import { services } from '@/app/services'
import { DeApi } from './de-api'

/** Asks for the phone's camera; who has refused it is led to the phone's settings. */
export async function mayUseCamera(): Promise<boolean> {
  if ((await DeApi.permission.grantCameraPermission()) === true) return true
  const opensSettings = await services.modal.showConfirmDialog({
    title: 'mobile.toast.camera_not_authorized',
    msg: 'mobile.toast.camera_not_authorized_text',
    confirmButtonText: 'ipad.editor.go_system_setting',
    cancelButtonText: 'ipad.editor.know',
  })
  if (opensSettings) void DeApi.permission.openAppPermissionPage()
  return false
}
