import type { CreateService } from '../bridge/service'
import { createAppService } from './app'
import { createFileService } from './files'
import { createKitService } from './kit'

/** Every service that the page can address. */
export const services: CreateService[] = [createAppService, createFileService, createKitService]
