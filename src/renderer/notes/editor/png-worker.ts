// Converts a picture to PNG. In a page, the browser would delay this until it has nothing else to do.
addEventListener('message', async ({ data: picture }: MessageEvent<Blob>) => {
  const bitmap = await createImageBitmap(picture).catch(() => null)
  if (!bitmap) return postMessage(null)
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height)
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0)
  postMessage(await canvas.convertToBlob())
})
