/** An import that ends in `?raw` gives the text of the file. The build and the test runner support that. */
declare module '*?raw' {
  const text: string
  export default text
}
