/** How each kind of message looks in the conversation. */
import type { Component } from 'vue'
import { FILE, PICTURE, TEXT, VIDEO, VOICE, type ContentType } from '#model/chat.ts'
import PictureBubble from './picture-bubble.vue'
import TextBubble from './text-bubble.vue'
import VoiceBubble from './voice-bubble.vue'

export const bubbles: Record<ContentType, Component | undefined> = {
  [TEXT]: TextBubble,
  [VOICE]: VoiceBubble,
  [PICTURE]: PictureBubble,
  // nothing sends these yet
  [VIDEO]: undefined,
  [FILE]: undefined,
}
