/**
 * Picks the icon that is shown for a file type, and tells which types are pictures.
 */
const names = `AI AIFF APK ASF AU AVI BAT BIN BMP BUP CAT CDR DCR DLL DOC DOCX DVD DWG DWT GIF HTML JAVA JIF JPG MOV MP3
  MP4 MPEG PDF PNG PPT PPTX PSD RAR RTF TIFF VOB WAV WMA WMV XLS XLSX XML`.split(/\s+/)

const pictures = ['jpg', 'png', 'gif', 'JPG', 'PNG', 'GIF']

export const isPicture = (type: string) => pictures.includes(type)

/**
 * 'pdf' gives '/filepng/PDF.png'; a missing or unlisted type gets the general icon.
 */
export function iconOf(type = ''): string {
  const name = type.toUpperCase()
  return names.includes(name) ? `/filepng/${name}.png` : '/unknofiles.png'
}
