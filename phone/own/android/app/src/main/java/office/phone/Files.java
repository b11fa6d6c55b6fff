package office.phone;

import android.content.Context;
import android.content.Intent;
import android.net.Uri;
import android.webkit.MimeTypeMap;
import androidx.core.content.FileProvider;
import java.io.File;
import java.io.IOException;
import java.io.InputStream;
import java.io.OutputStream;
import java.util.Locale;

/** Hands files to other apps, and tells them the type of each. */
final class Files {

    static final String PACKAGE = "application/vnd.android.package-archive";

    private Files() {}

    static Intent view(Context context, File file) {
        Uri address = FileProvider.getUriForFile(context, context.getPackageName() + ".fileprovider", file);
        return new Intent(Intent.ACTION_VIEW)
            .setDataAndType(address, typeOf(file))
            .addFlags(Intent.FLAG_GRANT_READ_URI_PERMISSION);
    }

    /** Finds the type by the end of the name. Android's own function fails for names with Chinese characters. */
    static String typeOf(File file) {
        String name = file.getName();
        String end = name.substring(name.lastIndexOf('.') + 1).toLowerCase(Locale.ROOT);
        if (end.equals("apk")) return PACKAGE;
        String type = MimeTypeMap.getSingleton().getMimeTypeFromExtension(end);
        // Android would offer a file of the type "anything" to the installer, too
        return type == null ? "application/octet-stream" : type;
    }

    static void copy(InputStream from, OutputStream to) throws IOException {
        byte[] piece = new byte[64 * 1024];
        for (int length = from.read(piece); length >= 0; length = from.read(piece)) to.write(piece, 0, length);
    }
}
