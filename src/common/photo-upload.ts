/** Data that the host needs to send a photo to the maker's cloud. */
export type PhotoUpload = {
  /** Address of the service that lends the keys of the storage. */
  cloud: string
  /** The file's path on the disk. */
  file: string
  /** Tells the content where `type` is empty. */
  name: string
  type: string
  /** The file's path in the storage. */
  path: string
} & (
  | { /** The user's token. */ token: string; bucket: string }
  | { /** The application's key: nobody has to sign in. */ appKey: string }
)
