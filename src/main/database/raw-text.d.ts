/** A file's text, as the build and the test runner give it. */
declare module '*?raw' {
  const text: string
  export default text
}
