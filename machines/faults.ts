/** Faults that sensors report, with their labels, by the words of the report: module, type and info. */
export type Faults = Record<string, string>

/** The faults of motors, by their numbers. */
export const motors = (type: string, labels: Record<number, string>): Faults =>
  Object.fromEntries(Object.entries(labels).map(([number, label]) => [`${type}.M23 S${number}`, label]))

/** Several of one kind, by what they say besides. */
export const details = (type: string, labels: Record<string, string>): Faults =>
  Object.fromEntries(Object.entries(labels).map(([info, label]) => [`${type}.${info}`, label]))
