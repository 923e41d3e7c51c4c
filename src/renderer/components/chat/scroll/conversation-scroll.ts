import { Listeners } from '#shared/utils/listeners.ts'

/** Milliseconds without scrolling after which the user has arrived. */
const SETTLE_DELAY = 150

/**
 * Everything that moves the conversation goes through here, so that its movers never fight. The newest text stays in
 * view while it grows, unless the user reads elsewhere or a menu is open above the text.
 */
export class ConversationScroll {
  /** The view moved, or what it shows changed its size. */
  readonly moved = new Listeners<[byUser: boolean]>()
  /** The user has scrolled somewhere, or all there is fits into the view. */
  readonly settled = new Listeners<[top: number]>()

  #container: HTMLElement | undefined
  #isFollowing = true
  #pinnedTop: number | undefined
  #settleTimer: ReturnType<typeof setTimeout> | undefined
  // What was on the screen last. A view that lies elsewhere was moved by the user.
  #top = 0
  #visibleHeight = 0
  #height = 0

  get isFollowing(): boolean {
    return this.#isFollowing
  }

  get visibleHeight(): number {
    return this.#visibleHeight
  }

  get isPinned(): boolean {
    return this.#pinnedTop !== undefined
  }

  /** The `ref` of the scrolling element. Its one child holds the conversation. */
  readonly attach = (container: HTMLElement | null): (() => void) | undefined => {
    if (!container) return undefined
    this.#container = container
    this.#setFollowing(this.#isFollowing)
    const end = new AbortController()
    const { signal } = end
    const followUser = () => {
      container.toggleAttribute('data-scrolled', container.scrollTop > 0)
      this.#followUser(container)
    }
    container.addEventListener('scroll', followUser, { passive: true, signal })

    // The window hears of a press before the page acts on it, and again when what the press opens is there.
    let heightBefore = 0
    const beforePress = () => {
      heightBefore = container.scrollHeight
    }
    const afterPress = (event: MouseEvent) => {
      const hasOpened = container.scrollHeight !== heightBefore && event.composedPath().includes(container)
      if (hasOpened) this.#keepOpened(container)
    }
    window.addEventListener('click', beforePress, { capture: true, signal })
    window.addEventListener('click', afterPress, { signal })

    const sizes = new ResizeObserver(() => this.#followGrowth(container))
    for (const element of [container, ...container.children]) sizes.observe(element)
    return () => {
      end.abort()
      sizes.disconnect()
      clearTimeout(this.#settleTimer)
      this.#container = undefined
    }
  }

  /** Shows the newest text, and what comes after it. */
  follow(): void {
    this.#setFollowing(true)
    if (this.#container && !this.isPinned) this.#moveTo(this.#container, this.#container.scrollHeight)
  }

  /** Puts the element's top this far below the view's, and stays there whatever is written below. */
  showAtTop(element: HTMLElement, distance: number): void {
    const container = this.#container
    if (!container) return
    this.#setFollowing(false)
    this.#moveTo(container, container.scrollTop + this.getOffset(element) - distance)
  }

  /** Brings something into the middle of the view, and stays there. */
  showInMiddle({ startContainer, startOffset, endOffset }: StaticRange): void {
    const container = this.#container
    // What was there may have been drawn anew.
    if (!container?.contains(startContainer)) return
    this.#setFollowing(false)
    const target = new Range()
    target.setStart(startContainer, startOffset)
    target.setEnd(startContainer, endOffset)
    const { top, height } = target.getBoundingClientRect()
    const middle = top + height / 2 - container.getBoundingClientRect().top
    const behavior = matchMedia('(prefers-reduced-motion: reduce)').matches ? 'instant' : 'smooth'
    container.scrollBy({ top: middle - container.clientHeight / 2, behavior })
  }

  /** Something so high has come in above: what is being read stays where it is. */
  makeRoomAbove(height: number): void {
    const container = this.#container
    if (!container || (this.#isFollowing && !this.isPinned) || height === 0) return
    if (this.#pinnedTop !== undefined) this.#pinnedTop += height
    // The browser may have made room already, so that adding to its own value would count twice.
    this.#moveTo(container, this.#top + height)
  }

  /** The messages that are drawn. A search through all that they hold would take long. */
  getMessages(): HTMLElement[] {
    const list = this.#container?.querySelector('.message-list')
    return [...(list?.children ?? [])] as HTMLElement[]
  }

  /** How far the element's top lies below the view's. */
  getOffset(element: Element): number {
    return element.getBoundingClientRect().top - (this.#container?.getBoundingClientRect().top ?? 0)
  }

  /** Holds the text still until `unpin`. A conversation that is yet to come in has none. */
  pin(): void {
    if (!this.#container || this.isPinned || this.getMessages().length === 0) return
    this.#pinnedTop = this.#container.scrollTop
    this.#container.addEventListener('wheel', preventDefault, { passive: false })
  }

  unpin(): void {
    if (!this.isPinned) return
    this.#pinnedTop = undefined
    this.#container?.removeEventListener('wheel', preventDefault)
    if (this.#isFollowing) this.follow()
  }

  contains(target: EventTarget | null): boolean {
    return target instanceof Node && this.#container?.contains(target) === true
  }

  #setFollowing(isFollowing: boolean): void {
    this.#isFollowing = isFollowing
    // The browser keeps what is read in its place. Here that would look as if the user had scrolled.
    if (this.#container) this.#container.style.overflowAnchor = isFollowing ? 'none' : 'auto'
  }

  #moveTo(container: HTMLElement, top: number): void {
    container.scrollTop = top
    // As the browser has rounded and limited it.
    this.#top = container.scrollTop
  }

  #followUser(container: HTMLElement): void {
    const top = container.scrollTop
    if (this.#pinnedTop !== undefined) {
      if (Math.abs(top - this.#pinnedTop) > 0.5) this.#moveTo(container, this.#pinnedTop)
      return
    }
    if (Math.abs(top - this.#top) < 0.5) return
    // Measured by what the user saw: the text may have grown since.
    const isAtEnd = top + this.#visibleHeight >= this.#height - 1
    // A text that has become shorter takes the view along to its new end.
    const height = container.scrollHeight
    const hasShrunk = height < this.#height && top + container.clientHeight >= height - 1
    if (top < this.#top && !isAtEnd && !hasShrunk) this.#setFollowing(false)
    this.#top = top
    this.moved.call(!hasShrunk)

    clearTimeout(this.#settleTimer)
    this.#settleTimer = setTimeout(() => {
      if (this.isPinned) return
      if (isAtEnd) this.follow()
      this.settled.call(container.scrollTop)
    }, SETTLE_DELAY)
  }

  /** Who opens something reads on there, and not at the end to which it has pushed the newest text. */
  #keepOpened(container: HTMLElement): void {
    if (this.isPinned) return
    this.#height = container.scrollHeight
    this.#top = container.scrollTop
    this.#setFollowing(this.#top + container.clientHeight >= this.#height - 1)
  }

  #followGrowth(container: HTMLElement): void {
    this.#height = container.scrollHeight
    this.#visibleHeight = container.clientHeight
    if (this.#pinnedTop !== undefined) this.#moveTo(container, this.#pinnedTop)
    else if (this.#isFollowing) this.#moveTo(container, this.#height)
    this.moved.call(false)
    if (this.#height <= this.#visibleHeight) this.settled.call(0)
  }
}

function preventDefault(event: Event): void {
  event.preventDefault()
}
