import type { CreateService } from '../../bridge/service'
import { Jobs } from '../../net/jobs'
import { archiveMethods } from './archives'
import { basicFileMethods } from './basic'
import { calibrationMethods } from './calibration-job'
import { cloudMethods } from './cloud'
import { contentMethods } from './content'
import { pictureMethods } from './pictures'
import { Projects } from './projects'
import { transferMethods } from './transfers'

export const createFileService: CreateService = (context) => {
  const jobs = new Jobs()
  const projects = new Projects(context)
  return {
    name: 'qfile',
    methods: {
      ...basicFileMethods(context),
      ...contentMethods(context),
      ...archiveMethods(context),
      ...pictureMethods(context),
      ...calibrationMethods(context),
      ...projects.methods(),
      ...transferMethods(context, jobs),
      ...cloudMethods(context, jobs, projects),
    },
    close: () => jobs.cancelAll(),
  }
}
