import type { CreateService } from '../../bridge/service'
import { basicFileMethods } from './basic'

export const createFileService: CreateService = (context) => ({
  name: 'qfile',
  methods: { ...basicFileMethods(context) },
})
