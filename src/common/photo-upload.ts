/** What the host has to know to send a photo to the maker's cloud. */
export type PhotoUpload = {
  /** Address of the service that lends the keys of the storage. */
  cloud: string
  /** On the disk. */
  file: string
  /** Tells the content where `type` is empty. */
  name: string
  type: string
  /** Where the storage keeps it. */
  path: string
} & (
  | { /** Of the user. */ token: string; bucket: string }
  | { /** Of the application: nobody has to sign in. */ appKey: string }
)
