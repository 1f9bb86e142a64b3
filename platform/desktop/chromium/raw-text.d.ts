/** An import that ends with `?raw` gives the text of the file, in the build as well as in tests. */
declare module '*?raw' {
  const text: string
  export default text
}
