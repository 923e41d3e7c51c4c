/*
 * Sorts files by extension: a list for images and a map built once from the grouped extensions for
 * the icons. Both expect the form getFileExtension gives.
 */
import { FileArchive, FileCode, FileMusic, FileText, FileVideoCamera, type LucideIcon } from 'lucide-react'
import { FileGlyph } from './glyphs.ts'

const IMAGES = 'png jpg jpeg gif webp bmp svg ico'.split(' ')

const TYPES: [extensions: string, Icon: LucideIcon][] = [
  ['mp4 mov avi mkv webm flv wmv', FileVideoCamera],
  ['mp3 wav flac aac ogg m4a', FileMusic],
  [
    'ts tsx js jsx py go rs java kt swift c cpp h hpp cs rb php sh lua json yml yaml xml html css scss less vue sql',
    FileCode,
  ],
  ['zip tar gz rar 7z bz2 xz', FileArchive],
  ['md txt pdf doc docx xls xlsx ppt pptx rtf epub csv', FileText],
]

const ICONS = new Map(
  TYPES.flatMap(([extensions, Icon]) => extensions.split(' ').map((extension) => [extension, Icon])),
)

/** Lower-case and without its dot; empty when there is none. */
export function getFileExtension(fileName: string): string {
  // 'a.tar.GZ' gives 'gz', and 'a.' gives an empty string.
  return fileName.includes('.') ? fileName.slice(fileName.lastIndexOf('.') + 1).toLowerCase() : ''
}

/** For names and for whole paths. */
export function isImagePath(path: string): boolean {
  return IMAGES.includes(getFileExtension(path))
}

/**
 * Takes an extension, not a name. 'PDF' or '.pdf' gets FileGlyph, and so does 'png', as images are
 * in no group.
 */
export function getFileTypeIcon(extension: string): LucideIcon {
  return ICONS.get(extension) ?? FileGlyph
}
