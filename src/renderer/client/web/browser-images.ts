import { getErrorMessage } from '#shared/utils/errors.ts'

export async function saveImageAs(imageData: string, fileName?: string) {
  const link = document.createElement('a')
  link.href = imageData
  link.download = fileName || 'image.png'
  link.click()
  return { success: true }
}

export async function copyImage(imageData: string) {
  if (!navigator.clipboard?.write) return { success: false, error: '浏览器不支持复制图片' }
  try {
    // The browser wants the write to begin while the user's press still counts.
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': toPng(imageData) })])
    return { success: true }
  } catch (error) {
    return { success: false, error: getErrorMessage(error) }
  }
}

async function toPng(address: string): Promise<Blob> {
  const image = new Image()
  image.src = address
  await image.decode().catch(() => {
    throw new Error('无法读取图片数据')
  })
  const canvas = document.createElement('canvas')
  canvas.width = image.naturalWidth
  canvas.height = image.naturalHeight
  const context = canvas.getContext('2d')
  if (!context) throw new Error('无法创建图片画布')
  context.drawImage(image, 0, 0)
  const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/png'))
  if (!png) throw new Error('无法转换图片格式')
  return png
}
