import { type Ref, ref, watch } from 'vue'

/** Returns the URL of a blob, '' while there is none. It is released when the blob changes or the component is unmounted. */
export function useObjectUrl(blob: Readonly<Ref<Blob | undefined>>) {
  const url = ref('')
  watch(
    blob,
    (current, _, onCleanup) => {
      const created = (url.value = current ? URL.createObjectURL(current) : '')
      onCleanup(() => URL.revokeObjectURL(created))
    },
    { immediate: true },
  )
  return url
}
