import { newId } from '@/common/ids'
import { fileHelper } from '../files/file-helper'
import { saveFileWithFetch } from '../files/file-server'
import type { Progress } from '../files/long-jobs'
import { getPhotoKey } from './config'
import { getApiBaseUrl } from './domains'
import { getStoredUToken } from './token'

const BUCKET = 'lmr-storage'

interface Sending {
  /** Shares of 1. */
  onProgress?: Progress
  signal?: AbortSignal
}

async function sendPhoto(
  photo: Blob,
  path: string,
  access: { token: string; bucket: string } | { appKey: string },
  sending: Sending,
) {
  const name = photo instanceof File ? photo.name : ''
  const { filePath: file } = await saveFileWithFetch('temporary', `/photos/${newId()}`, photo)
  try {
    sending.signal?.throwIfAborted()
    const about = { cloud: getApiBaseUrl(), file, name, type: photo.type, path, ...access }
    return await fileHelper.storePhoto(about, sending)
  } finally {
    void fileHelper.removeSync(file)
  }
}

/** The maker's storage of photos and records. Both answer the address under which the world finds what was sent. */
export const photoStorage = {
  /** Sends a photo for the user who has signed in. */
  upload: (photo: Blob, path: string, sending: Sending = {}): Promise<string> =>
    sendPhoto(photo, path, { token: getStoredUToken(), bucket: BUCKET }, sending),
  /** Sends a photo for the application itself: nobody has to sign in. */
  uploadToPublic: (photo: Blob, path: string, sending: Sending = {}): Promise<string> =>
    sendPhoto(photo, path, { appKey: getPhotoKey() }, sending),
}
