/** Converts any image that the page can show. */
export async function toPng(address: string): Promise<Blob> {
  const image = new Image()
  image.src = address
  // The size and pixels used below exist once decoding is done, so this wait must come before the
  // canvas is sized.
  await image.decode().catch(() => {
    throw new Error('无法读取图片数据')
  })
  const canvas = document.createElement('canvas')
  canvas.width = image.naturalWidth
  canvas.height = image.naturalHeight
  const context = canvas.getContext('2d')
  if (!context) throw new Error('无法创建图片画布')
  context.drawImage(image, 0, 0)
  // `toBlob` reports through a callback and gives null when it can't encode, for example for a
  // canvas without any area.
  const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  if (!png) throw new Error('无法转换图片格式')
  return png
}

/** Writes the content as a `data:` address. */
export async function toDataAddress(content: Blob): Promise<string> {
  const reader = new FileReader()
  // The handlers are attached before reading starts, and the promise turns the reader's events
  // into something to await.
  const isRead = new Promise((resolve, reject) => {
    reader.onload = resolve
    reader.onerror = () => reject(reader.error)
  })
  reader.readAsDataURL(content)
  await isRead
  return reader.result as string
}
