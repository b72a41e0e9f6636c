// SPDX-License-Identifier: GPL-3.0-or-later
#pragma once

#include "core/BuildConfig.h"
#include "net/NetRequest.h"

#include <array>

/// Uploads a log to a paste service, after removing names and tokens.
class PasteUpload : public Net::NetRequest
{
    Q_OBJECT

public:
    /// Settings store these numbers.
    enum PasteType { FileUpload, DocumentStore, PasteApi, LogShare };

    struct PasteTypeInfo
    {
        QString name;
        QString defaultBase;
        QString endpointPath;
    };

    static inline const std::array<PasteTypeInfo, 4> PasteTypes = {{
        {"0x0.st", BuildConfig.pasteFileUploadBaseURL, ""},
        {"hst.sh", BuildConfig.pasteDocumentStoreBaseURL, "/documents"},
        {"paste.gg", BuildConfig.pasteApiBaseURL, "/api/v1/pastes"},
        {"mclo.gs", BuildConfig.pasteLogShareBaseURL, "/1/log"},
    }};

    /// An empty `baseAddress` uses the service's default. Throws `std::out_of_range` for an unknown type.
    PasteUpload(const QString& text, const QString& baseAddress, PasteType type);

    /// The URL of the uploaded text. Even after a success, it is empty when the service has sent none.
    QString link() const { return m_link; }

protected:
    QNetworkReply* getReply(QNetworkRequest& request) override;

private:
    class Sink;

    QString m_text;
    QString m_link;
    QString m_baseAddress;
    const PasteType m_type;
};
