import type { CreateService } from '../bridge/service'

/** Every service that the page may address, in no particular order. */
export const services: CreateService[] = []
