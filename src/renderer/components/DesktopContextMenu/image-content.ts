import { getHostChannels } from '#renderer/client/host.ts'
import { toDataAddress } from '#renderer/client/image-data.ts'

/** The image as a `data:` address. What came from the web is asked of the window, since the page can't read it. */
export async function readImage(address: string): Promise<string> {
  if (address.startsWith('data:')) return address
  const content =
    URL.parse(address)?.origin === location.origin
      ? await (await fetch(address)).blob()
      : new Blob([(await getHostChannels().invoke('page:read-image', address)) as Uint8Array<ArrayBuffer>])
  return await toDataAddress(content)
}

/** The name proposed for a saved image; undefined when its address holds none. */
export function fileNameOf(address: string): string | undefined {
  return /^https?:[^?#]*\/([\w.-]+\.\w+)(?:[?#]|$)/.exec(address)?.[1]
}
