// On Linux, the C library (glibc before 2.41) may forget to wake the thread that is to read a file for Node: who waits
// for the file then waits until another one is asked for, and a test run would never end. So the program that imports
// this, and all Node programs that it starts, ask for something each second.
import { stat } from 'node:fs'

const { NODE_OPTIONS = '' } = process.env
if (!NODE_OPTIONS.includes(import.meta.url)) process.env.NODE_OPTIONS = `${NODE_OPTIONS} --import=${import.meta.url}`
setInterval(() => stat('.', () => undefined), 1000).unref()
