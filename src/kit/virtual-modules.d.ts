declare module 'virtual:icon-sprite' {
  const markup: string
  export default markup
}
