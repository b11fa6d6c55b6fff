/*
 * Picks the component that draws a message by its content type; videos and files share one, and
 * the `Record` type demands an entry for each type.
 */
import type { Component } from 'vue'
import { FILE, PICTURE, TEXT, VIDEO, VOICE, type ContentType } from '#model/chat.ts'
import FileBubble from './file-bubble.vue'
import PictureBubble from './picture-bubble.vue'
import TextBubble from './text-bubble.vue'
import VoiceBubble from './voice-bubble.vue'

export const bubbles: Record<ContentType, Component> = {
  [TEXT]: TextBubble,
  [VOICE]: VoiceBubble,
  [PICTURE]: PictureBubble,
  [VIDEO]: FileBubble,
  [FILE]: FileBubble,
}
