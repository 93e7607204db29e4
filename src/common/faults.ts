export type ReportFault = (text: string, ...details: unknown[]) => void

let report: ReportFault = (text, ...details) => console.error(text, ...details)

/** Tells a fault that was survived, from code that may know nothing of the application: its log keeps it. */
export const reportFault: ReportFault = (text, ...details) => report(text, ...details)

/** Faults are written to the console until the start of a program says where else they go. */
export function sendFaultsTo(receiver: ReportFault): void {
  report = receiver
}
