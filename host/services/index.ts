import type { CreateService } from '../bridge/service'
import { createAppService } from './app'
import { createFileService } from './files'

/** Every service that the page can address. */
export const services: CreateService[] = [createAppService, createFileService]
